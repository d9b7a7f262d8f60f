/** The choices that the next task starts with, and the rules that keep them consistent. */
export { type ChineseScript, saveTaskChineseScript, useTaskChineseScriptOverride } from './chineseScript'
export {
  createPanelSelection,
  type PanelSelection,
  type PanelSelectionOptions,
  type SelectModelOptions,
} from './panelSelection'
