/** A file that the service made: its name, and its way to the user. */
import type { TaskExportRequest } from '@shared/service/records'
import { fieldsOf } from '@shared/util/record'
import { downloadFile } from '@/kit/fileAccess'
import { t } from '@/locales'

export type ExportContent = TaskExportRequest['content']
export type ExportFormat = TaskExportRequest['format']
export type ShareOutcome = 'shared' | 'cancelled'

export const EXPORT_FORMATS: readonly { format: ExportFormat; label: string }[] = [
  { format: 'md', label: 'Markdown' },
  { format: 'docx', label: 'DOCX' },
  { format: 'pdf', label: 'PDF' },
]

/**
 * A class of its own, so that the caller can tell a client that can never share from a share that
 * failed this time.
 */
export class TransTaskExportShareUnsupportedError extends Error {
  override readonly name = 'TransTaskExportShareUnsupportedError'

  constructor() {
    super('File sharing is not supported in this client')
  }
}

/** A name from outside must not lead out of the folder in which a phone shell writes the file. */
export const sanitizeExportFileName = (name: string): string =>
  name.replace(/[\\/:*?"<>|\p{Cc}]/gu, '_').replace(/^\.+$/, '_')

function decodeFileNamePart(value: string): string {
  try {
    return decodeURIComponent(value)
  } catch {
    // A percent sign may be part of the name.
    return value
  }
}

/**
 * The name from the header goes first, then the title, then the task id: a blank title with id 42
 * and an md summary gives "task-42-summary.md".
 */
export function resolveExportFileName(
  disposition: string | undefined,
  title: string,
  taskId: number,
  content: ExportContent,
  format: ExportFormat,
): string {
  const header = disposition ?? ''
  // The encoded form wins wherever it stands in the header. If nothing is left of it without its
  // quotes, `||` goes on to the plain form.
  const given =
    /filename\*=UTF-8''([^;]+)/i.exec(header)?.[1]?.replace(/^"|"$/g, '') ||
    /filename="?([^";]+)/.exec(header)?.[1]
  // Decoding has to come before cleaning: "%2F" turns into a slash only here and would otherwise
  // slip through.
  if (given) return sanitizeExportFileName(decodeFileNamePart(given))
  const ending = { original: `.${format}`, summary: `-summary.${format}`, original_summary: `-${format}.zip` }
  return sanitizeExportFileName((title.trim() || `task-${taskId}`) + ending[content])
}

/** The service refuses an export with an envelope in the place of the file. */
export async function assertExportBodyIsFile(body: Blob): Promise<void> {
  // Any other type passes without the body being read.
  if (!body.type.toLowerCase().includes('application/json')) return
  const { msg, message } = fieldsOf(await new Response(body).json().catch(() => null))
  const reason = [msg, message].find((text): text is string => typeof text === 'string' && text !== '')
  throw new Error(reason ?? t('transTaskPage.downloadFailed'))
}

async function shareThroughWebView(body: Blob, name: string): Promise<ShareOutcome> {
  const file = new File([body], name, { type: body.type || 'application/octet-stream' })
  const request = { files: [file], title: name }
  // `canShare` is asked about the very request that follows, since a client may share text but not
  // files.
  if (!navigator.share || !navigator.canShare?.(request)) throw new TransTaskExportShareUnsupportedError()
  try {
    await navigator.share(request)
    return 'shared'
  } catch (error) {
    // A dismissed sheet is an outcome, not a failure, so callers needn't report it.
    if (fieldsOf(error).name === 'AbortError') return 'cancelled'
    throw error
  }
}

export interface DeliveryOptions {
  useShareSheet?: boolean
  nativeShareFile?: (body: Blob, name: string) => Promise<ShareOutcome>
}

/**
 * An explicit `undefined` for `nativeShareFile` also selects the web view's sheet, which
 * `useReadyFile` relies on.
 */
export async function deliverExportFile(
  body: Blob,
  name: string,
  { useShareSheet = false, nativeShareFile = shareThroughWebView }: DeliveryOptions = {},
): Promise<ShareOutcome | 'downloaded'> {
  if (useShareSheet) return nativeShareFile(body, name)
  downloadFile(body, name)
  return 'downloaded'
}
