/** A document as the export formats see it, and Markdown to and from it. */

export interface Block {
  kind: 'title' | 'heading' | 'label' | 'text' | 'item'
  text: string
  lang?: string
}

/** As the first letter says. */
export const isRightToLeft = (text: string): boolean =>
  /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u.test(text)

/** What people said or named must not read as Markdown or HTML. */
export const escapeMarkdown = (text: string): string =>
  text
    .replace(/[\\`*_[\]<>#|&~]/g, '\\$&')
    .replace(/^[-+=]/gm, '\\$&')
    .replace(/^(\d+)([.)] )/gm, '$1\\$2')

const MARKDOWN: Record<Block['kind'], (text: string) => string> = {
  title: (text) => `# ${text}`,
  heading: (text) => `## ${text}`,
  label: (text) => `**${text}**`,
  text: (text) => text,
  item: (text) => `- ${text}`,
}

export const toMarkdown = (blocks: readonly Block[]): string =>
  blocks
    .map(({ kind, text }, at) => {
      const listGoesOn = kind === 'item' && blocks[at + 1]?.kind === 'item'
      return MARKDOWN[kind](escapeMarkdown(text)) + (listGoesOn ? '\n' : '\n\n')
    })
    .join('')
    .replace(/\n$/, '')

/** Reads as much of Markdown as summaries use: headings, lists and plain lines. */
export const fromMarkdown = (markdown: string, lang: string): Block[] =>
  markdown
    .split('\n')
    .filter((line) => line.trim())
    .map((line) => {
      const [, mark = '', rest = ''] = /^(?:(#+|-) )?(.*)/.exec(line) ?? []
      const kind = mark === '-' ? 'item' : mark ? 'heading' : 'text'
      return { kind, text: rest.replace(/\\([^\w\s]|_)/g, '$1'), lang }
    })
