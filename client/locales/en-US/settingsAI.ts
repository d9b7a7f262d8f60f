/**
 * Labels the switches for what the AI does by itself. Two of them concern memories: memory covers
 * generating them, context covers applying them. The hint says that a change leaves the running
 * task alone.
 */
export default {
  autoOpenRecords: 'Open Meeting Records when a task ends',
  quick: 'Quick settings',
  memoryUnavailable: 'This setting cannot be changed yet. Your saved memories are preserved.',
  keywords: 'Automatically generate keywords',
  memory: 'Automatically generate personal memories',
  context: 'Apply personal memories to context',
  titles: 'Automatically generate record titles',
  effectiveHint: 'Changes apply from the next task.',
}
