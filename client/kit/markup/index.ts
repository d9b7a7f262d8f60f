/** HTML and Markdown from outside, made safe and shown. Heavy: only for what loads later. */
export { renderMarkdown } from './markdown'
export { default as MarkupView } from './MarkupView.vue'
