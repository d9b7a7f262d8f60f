/** The choices that the next task starts with, and the rules that keep them consistent. */
export { useTaskChineseScriptOverride } from './chineseScript'
