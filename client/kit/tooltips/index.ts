/** Small dark explanations beside what they explain. */
export { default as HelpTooltip } from './HelpTooltip.vue'
export { default as OverflowTooltipText } from './OverflowTooltipText.vue'
export { default as QuestionMarkHintButton } from './QuestionMarkHintButton.vue'
export { default as ResponsiveTooltip } from './ResponsiveTooltip.vue'
