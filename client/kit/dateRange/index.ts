/** Brings Element Plus's calendar (81 kB): only for screens that load later. */
export { default as DateRangePicker } from './DateRangePicker.vue'
