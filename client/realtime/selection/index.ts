/** The choices that the next task starts with, and the rules that keep them consistent. */
export {
  createPanelSelection,
  type PanelSelection,
  type PanelSelectionOptions,
  type SelectModelOptions,
} from './panelSelection'
