/*
 * Turns a chosen file into keyword entries: its bytes are read, decoded for the current locale and
 * parsed, and each stage is published through one shared ref. Every read takes a turn from
 * `reading` and writes only while that turn is current, so reads that overlap don't mix their
 * states. Failures end as a message key in that ref instead of a rejection.
 */
import { onScopeDispose, type Ref, shallowRef } from 'vue'
import { createLatest } from '@shared/util/latest'
import { sleep } from '@shared/util/time'
import { getCurrentLocale, type MessageKey } from '@/locales'
import { decodeCsv } from './decodeCsv'
import { KeywordsCsvFileError, type KeywordsCsvResult, parseKeywordsCsv } from './keywordsCsv'

/** Hundreds of times what a list may hold. A larger file would freeze the page, and a running task with it. */
const MAX_FILE_BYTES = 1024 * 1024
/** Lets the page draw "Analyzing" before the work begins. */
const ANALYZING_MS = 120

export interface CsvImport {
  fileName: string
  state: 'reading' | 'analyzing' | 'ready' | 'error'
  /** 0 to 100. */
  progress: number
  result?: KeywordsCsvResult
  error?: MessageKey
}

export interface CsvImporter {
  /** Absent while no file is chosen. */
  imported: Readonly<Ref<CsvImport | undefined>>
  read(file: File): Promise<void>
  forget(): void
}

function readBytes(file: File, onProgress: (percent: number) => void): Promise<Uint8Array> {
  // Refused before any byte is read. A file of exactly 1,048,576 bytes still passes.
  if (file.size > MAX_FILE_BYTES) return Promise.reject(new Error(`too large: ${file.size} bytes`))
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('progress', ({ lengthComputable, loaded, total }) => {
      // Without a known total above 0 there is no percentage to give, and the progress stays where
      // it was.
      if (lengthComputable && total > 0) onProgress(Math.round((loaded / total) * 100))
    })
    reader.addEventListener('load', () => resolve(new Uint8Array(reader.result as ArrayBuffer)))
    reader.addEventListener('error', () => reject(reader.error))
    reader.readAsArrayBuffer(file)
  })
}

function explain(error: unknown): MessageKey {
  if (error instanceof KeywordsCsvFileError) return `structuredKeywords.fileErrorReasons.${error.reason}`
  console.error('[AddKeywordsDialog] Failed to read CSV file', error)
  return 'structuredKeywords.readFailed'
}

/** Reads a chosen file into keywords, and tells how far it has come. */
export function useCsvImport(): CsvImporter {
  const imported = shallowRef<CsvImport>()
  const reading = createLatest()

  async function read(file: File): Promise<void> {
    const isCurrent = reading.begin()
    function show(state: CsvImport['state'], details: Partial<CsvImport> = {}): void {
      // `details` comes last, so reading can replace the 100 with its own figure. A whole new
      // object is assigned because a shallow ref doesn't notice changes inside the old one.
      if (isCurrent()) imported.value = { fileName: file.name, state, progress: 100, ...details }
    }
    if (!/\.csv$/i.test(file.name)) {
      return show('error', { error: 'structuredKeywords.fileErrorReasons.invalidFileType' })
    }
    try {
      show('reading', { progress: 0 })
      const bytes = await readBytes(file, (progress) => show('reading', { progress }))
      show('analyzing')
      await sleep(ANALYZING_MS)
      const result = parseKeywordsCsv(decodeCsv(bytes, getCurrentLocale()))
      // Even without entries the result goes along, so the row errors stay available beside the
      // message.
      if (result.entries.length > 0) show('ready', { result })
      else show('error', { result, error: 'structuredKeywords.fileErrorReasons.noValidData' })
    } catch (error) {
      show('error', { error: explain(error) })
    }
  }

  function forget(): void {
    // Without this, a read still under way would fill the ref again after it was cleared.
    reading.cancel()
    imported.value = undefined
  }
  onScopeDispose(forget)

  return { imported, read, forget }
}
