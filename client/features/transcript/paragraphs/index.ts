/** From the list of sentences to what people read: paragraphs, what a pane shows of them, subtitles. */
export {
  createIncrementalParagraphBuilder,
  type IncrementalParagraphBuilder,
  type ParagraphBuildOptions,
  type ParagraphBuildResult,
} from './paragraphBuilder'
export {
  buildPipEntries,
  createPipEntriesBuilder,
  type PipEntriesBuilder,
  type PipEntriesOptions,
  type PipEntry,
} from './pipEntries'
export {
  createParagraphRevealFilter,
  type ParagraphRevealFilter,
  type RevealFilterResult,
} from './revealFilter'
