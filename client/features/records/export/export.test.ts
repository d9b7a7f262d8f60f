/*
 * Follows an export from the answer of the service to the user. The first table checks the file
 * name alone; the other tests run the view's export with a stubbed request. Downloads are caught
 * by replacing the click of an anchor, and messages are collected in `notices`; several tests join
 * both into one list, so an unexpected entry of either kind fails them. The phone tests also
 * replace the platform calls and keep the app state listener, so that a test can send the app to
 * the background itself.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import * as platform from '@/core/platform'
import { transTaskApi } from '../api/transTaskApi'
import { offlineDetail, storedTask } from '../detail/testing/records'
import { collectNotices, openView, pending } from '../detail/testing/view'
import { resolveExportFileName } from './exportFile'
import { EXPORT_COOLDOWN_MS } from './useRecordExport'

const notices = collectNotices()
const FILE = { data: new Blob(['text']), headers: {} }
const requests = () => vi.mocked(transTaskApi.exportTask)
const open = () => openView(offlineDetail(storedTask()))
let downloads: string[]

beforeEach(() => {
  downloads = []
  vi.spyOn(transTaskApi, 'exportTask').mockResolvedValue(FILE)
  // A plain function, not an arrow, because `this` has to be the anchor that was clicked: its
  // `download` attribute holds the file name.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push(this.download)
  })
})

// In the fourth row, decoding gives a slash, a backslash, a NUL and a line feed, and each becomes
// one underscore. "100%.md" can't be decoded and stays as it is. Without a usable header the title
// is trimmed and its colon replaced.
it.each([
  ["attachment; FILENAME*=utf-8''Meeting%20notes.pdf; filename=x.pdf", 'original', 'Meeting notes.pdf'],
  ['attachment; filename="Q%31.md"', 'original', 'Q1.md'],
  ["filename*=UTF-8''100%.md", 'original', '100%.md'],
  ["filename*=UTF-8''..%2F..%5Cetc%00%0A.md", 'original', '.._.._etc__.md'],
  ['filename=".."', 'original', '_'],
  [undefined, 'original', '2025.12.16 14_30.md'],
  ['attachment', 'summary', '2025.12.16 14_30-summary.md'],
  ['', 'original_summary', '2025.12.16 14_30-md.zip'],
] as const)('names the file of %s (%s) %s', (header, content, name) => {
  expect(resolveExportFileName(header, ' 2025.12.16 14:30', 42, content, 'md')).toBe(name)
})

describe('in a browser', () => {
  it('asks for what the view shows, once in three seconds, and keeps the file while the browser asks', async () => {
    vi.useFakeTimers()
    const release = vi.spyOn(URL, 'revokeObjectURL')
    const { exporting, filters } = open()
    filters.toggleOriginal()
    await exporting.runRecordExport('pdf', 'original')
    // Falls into the cooldown that the PDF request began, so it must leave no trace among the
    // requests below.
    await exporting.runRecordExport('md', 'original')
    vi.advanceTimersByTime(EXPORT_COOLDOWN_MS)
    await exporting.exportCurrentSummary('md')
    expect(requests().mock.calls.map(([, body]) => body)).toEqual([
      { content: 'original', format: 'pdf', includeOriginal: false, targetLangs: ['de'] },
      { content: 'summary', format: 'md', summaryLang: 'en', summaryOnlyCurrentLang: true },
    ])
    expect(downloads).toEqual(['Weekly.pdf', 'Weekly-summary.md'])
    // The first download is three seconds old by now, and its object URL must still be valid.
    expect(release).not.toHaveBeenCalled()
  })

  it.each([
    ['{"msg":"busy"}', 'busy'],
    ['<html>', 'Download failed'],
  ])('takes the JSON answer %s for a failure', async (body, text) => {
    // The type of the body marks it as a refusal, even with a charset behind it. "<html>" can't be
    // parsed as JSON, which leads to the general text.
    requests().mockResolvedValue({
      ...FILE,
      data: new Blob([body], { type: 'application/json;charset=UTF-8' }),
    })
    await open().exporting.runRecordExport('md', 'original')
    expect([...downloads, ...notices]).toEqual([`error: ${text}`])
  })

  it('delivers nothing for a record that was left, or that may not be exported', async () => {
    const { exporting, close } = open()
    // Not awaited yet, so that the view closes while the request is still under way.
    const running = exporting.runRecordExport('md', 'original')
    close()
    await running
    const detail = offlineDetail(storedTask())
    const locked = openView({ ...detail, capabilities: { ...detail.capabilities, canExport: false } })
    await locked.exporting.runRecordExport('md', 'original')
    // The one request comes from the first view: the locked record is refused before the service
    // is asked.
    expect(requests()).toHaveBeenCalledOnce()
    expect([...downloads, ...notices]).toEqual(['error: Export is not allowed'])
  })
})

describe('on a phone', () => {
  let tellAppState: (state: { isActive: boolean }) => void

  beforeEach(() => {
    vi.spyOn(platform, 'isApp').mockReturnValue(true)
    vi.spyOn(platform, 'isNativeFeatureSupported').mockReturnValue(true)
    vi.spyOn(platform, 'shareFileNatively').mockResolvedValue('shared')
    vi.spyOn(platform, 'phonePlugin').mockReturnValue({
      // An async function runs at once up to its first await, so `tellAppState` is set as soon as
      // the view is open.
      async addListener(_event: string, listener: typeof tellAppState) {
        tellAppState = listener
        return { remove: () => undefined }
      },
    })
  })

  it('offers to repeat a failed export at once, as it was asked for', async () => {
    // Only the first request fails; the retry gets the file from the outer setup.
    requests().mockRejectedValueOnce(new Error('timeout'))
    const { exporting, filters } = open()
    await exporting.runRecordExport('md', 'original')
    expect([exporting.phase.value, exporting.errorText.value, ...notices]).toEqual(['failed', 'timeout'])
    // The view changes after the failure, yet the retry must repeat the stored request, with
    // `includeOriginal` still true.
    filters.toggleOriginal()
    await exporting.retryRecordExport()
    expect(requests().mock.lastCall?.[1].includeOriginal).toBe(true)
    expect(platform.shareFileNatively).toHaveBeenCalledExactlyOnceWith(FILE.data, 'Weekly.md')
    expect(exporting.phase.value).toBe('idle')
  })

  it('gives up when the app goes to the background', async () => {
    const answer = pending<typeof FILE>()
    requests().mockReturnValue(answer.promise)
    const { exporting } = open()
    const running = exporting.runRecordExport('md', 'original')
    tellAppState({ isActive: false })
    expect([exporting.phase.value, requests().mock.lastCall?.[2]?.aborted]).toEqual(['idle', true])
    // The file arrives after the abort and must be dropped, not shared.
    answer.resolve(FILE)
    await running
    expect(platform.shareFileNatively).not.toHaveBeenCalled()
  })

  it('keeps a ready file while the share sheet is dismissed, and says when there is none', async () => {
    vi.mocked(platform.isNativeFeatureSupported).mockReturnValue(false)
    const { exporting } = open()
    await exporting.runRecordExport('md', 'original')
    // Browsers reject with an AbortError when the user dismisses the share sheet.
    const share = () => Promise.reject(new DOMException('dismissed', 'AbortError'))
    vi.stubGlobal('navigator', { canShare: () => true, share })
    await exporting.shareReadyExportFile()
    expect([exporting.pendingFile.value?.filename, ...notices]).toEqual(['Weekly.md'])
    // Now the sheet can't take files at all, so the waiting file is given up with a warning.
    vi.stubGlobal('navigator', { canShare: () => false, share })
    await exporting.shareReadyExportFile()
    expect(exporting.pendingFile.value).toBeUndefined()
    expect(notices).toEqual([
      'warning: This client does not support file sharing. Please upgrade and try again.',
    ])
  })
})
