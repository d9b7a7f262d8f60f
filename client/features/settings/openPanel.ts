import { shallowRef } from 'vue'

/** The settings panel while it stands on the page: one step back in it, false when there was none. */
export const openPanel = shallowRef<{ back(): boolean } | null>(null)
