/** From the list of sentences to what people read: paragraphs, what a pane shows of them, subtitles. */
export { createIncrementalParagraphBuilder } from './paragraphBuilder'
export { createPipEntriesBuilder } from './pipEntries'
