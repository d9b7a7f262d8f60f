/** A record as a file: its transcript, its summary, or both in an archive. */
import * as detailCalls from '../../../src/shared/service/recordDetail'
import * as recordCalls from '../../../src/shared/service/records'
import { serve } from '../contract'
import { type Answer, type AnyCall, type Call, type Routes, text } from '../http'
import type { World } from '../world'
import { invalid, ofRecord } from './access'
import { type Block, fromMarkdown, toMarkdown } from './files/blocks'
import { DOCX_TYPE, toDocx } from './files/docx'
import { toPdf } from './files/pdf'
import { toZip } from './files/zip'
import { ofGrant } from './grants'
import type { Meeting } from './meetings'
import { listedRecord, paragraphsOf } from './record'
import { summariesForAudience, summariesOf } from './summaries'
import { speakerName } from './summaryText'

type Request = recordCalls.TaskExportRequest

/**
 * Keyed by the format in the request, which also serves as the file's extension.
 */
const FORMATS = {
  md: { type: 'text/markdown; charset=utf-8', write: toMarkdown },
  docx: { type: DOCX_TYPE, write: toDocx },
  pdf: { type: 'application/pdf', write: toPdf },
}

/** A record that nobody named is called by the time when it began, as the caller's clock shows it. */
function startOf({ startedAt }: Meeting, headers: AnyCall['headers']): string {
  // Takes the first language of the header: 'de-DE,de;q=0.9' gives 'de-DE'. An empty header falls
  // back to en-US.
  const [locale] = text(headers['accept-language']).split(/[,;]/)
  // With no time zone in the headers, undefined makes the date appear in the server's own zone.
  const time = new Date(startedAt).toLocaleString(locale || 'en-US', {
    timeZone: text(headers['x-timezone']) || undefined,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
  })
  // Slashes would turn into underscores in the file name, so '03/14/2025' becomes '03.14.2025'
  // first.
  return time.replaceAll('/', '.')
}

/**
 * Hours are dropped while they are zero: 65,000 ms reads '01:05' and 3,725,000 ms reads
 * '01:02:05'.
 */
const clock = (ms = 0): string => new Date(ms).toISOString().slice(11, 19).replace(/^00:/, '')

/**
 * Gives a paragraph a label with its speaker and time, then its original text, then its wanted
 * translations. Empty texts are dropped, and a paragraph with none left loses its label too.
 */
function transcriptBlocks(
  world: World,
  meeting: Meeting,
  { includeOriginal = true, targetLangs }: Request,
): Block[] {
  const { paragraphList, multiTargetParagraphList } = paragraphsOf(world, meeting)
  // Starts with an empty list for each paragraph, so the lookups below find one even where there
  // is no translation.
  const translations = new Map(paragraphList.map((one) => [one.paragraphOrder, [] as (typeof one)[]]))
  // The list with several target languages replaces the plain one when it has entries; otherwise a
  // paragraph's own targetText is its one translation.
  for (const one of multiTargetParagraphList.length > 0 ? multiTargetParagraphList : paragraphList) {
    // No targetLangs means that every language is wanted, while an empty list wants none. A
    // translation into the language of the original is skipped, as it would repeat it.
    const isWanted = targetLangs?.includes(one.targetLang!) ?? true
    if (isWanted && one.targetLang !== one.sourceLang) translations.get(one.paragraphOrder)!.push(one)
  }
  return paragraphList.flatMap(
    ({ paragraphOrder, sourceText, sourceLang, speakerId, startTime }): Block[] => {
      const lines = [
        ...(includeOriginal ? [{ text: sourceText, lang: sourceLang }] : []),
        ...translations.get(paragraphOrder)!.map((one) => ({ text: one.targetText, lang: one.targetLang })),
      ].flatMap(({ text, lang }): Block[] => (text ? [{ kind: 'text', text, lang }] : []))
      const label = `${speakerName(world, meeting, speakerId)} ${clock(startTime)}`.trim()
      return lines.length > 0 ? [{ kind: 'label', text: label }, ...lines] : []
    },
  )
}

/** The language that was asked for comes first. */
const summaryBlocks = (
  world: World,
  { id }: Meeting,
  { summaryLang, summaryOnlyCurrentLang }: Request,
): Block[] =>
  summariesOf(world, id)
    .filter(({ lang }) => !summaryOnlyCurrentLang || lang === summaryLang)
    .toSorted((a, b) => Number(b.lang === summaryLang) - Number(a.lang === summaryLang))
    .flatMap(({ aiResult, lang }) => fromMarkdown(aiResult, lang))

/**
 * The filename* form carries percent-encoded UTF-8, so names outside ASCII survive in the header.
 */
const attachment = (name: string, type: string, plain: Buffer | string): Answer<never> => ({
  plain,
  type,
  headers: { 'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}` },
})

/**
 * Picks the title, then writes the transcript, the summary or an archive of both. A name given by
 * the caller goes before the record's own, and the start time is the last resort.
 */
function exportRecord(
  world: World,
  meeting: Meeting,
  { body: request, headers }: Pick<Call<Request>, 'body' | 'headers'>,
  ownName?: string,
): Answer<never> {
  const { content, format } = request
  const start = startOf(meeting, headers)
  const title = ownName || listedRecord(world, meeting).name || start
  // Replaces what file systems refuse, so 'Q1/Q2: plan' becomes 'Q1_Q2_ plan'. Unpaired surrogates
  // go too, because encodeURIComponent throws on them.
  const base = title.replace(/[\\/:*?"<>|\p{Cc}\p{Cs}]/gu, '_')
  const { type, write } = FORMATS[format]
  const head: Block[] = [{ kind: 'title', text: title }]
  // The start time gets its own line unless it already is the title.
  if (title !== start) head.push({ kind: 'text', text: start })
  const toFile = (blocks: Block[]) => write([...head, ...blocks])
  const [originalName, summaryName] = [`${base}.${format}`, `${base}-summary.${format}`]
  // A function, so that a request for the summary alone does not build the transcript.
  const original = () => toFile(transcriptBlocks(world, meeting, request))
  if (content === 'original') return attachment(originalName, type, original())

  const summary = summaryBlocks(world, meeting, request)
  // This also stops a request for both: it is refused instead of getting an archive without a
  // summary.
  if (summary.length === 0) return invalid('This record has no summary yet')
  if (content === 'summary') return attachment(summaryName, type, toFile(summary))
  // A record named Standup gives 'Standup-pdf.zip' with 'Standup.pdf' and 'Standup-summary.pdf'
  // inside.
  const archive = toZip({ [originalName]: original(), [summaryName]: toFile(summary) })
  return attachment(`${base}-${format}.zip`, 'application/zip', archive)
}

export const exportRoutes = (world: World): Routes =>
  serve(
    { ...recordCalls, ...detailCalls },
    {
      'POST /trans_task/{id}/export': ofRecord(world, (meeting, call) => exportRecord(world, meeting, call)),
      'POST /speech_share/records/{grantId}/export': ofGrant(world, (meeting, grant, call) => {
        // Its result is not used: it is called for its effect, and so before exportRecord reads
        // the summaries. The grant's name is passed on as the preferred title.
        summariesForAudience(world, meeting)
        return exportRecord(world, meeting, call, grant.name)
      }),
    },
  )
