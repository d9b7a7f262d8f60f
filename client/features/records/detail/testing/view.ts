/** The state of a record's view without its components, and the notices that it gives. */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { toast } from '@/kit/toast'
import { loadLocale } from '@/locales'
import type { RecordDetail } from '../../stores/recordDetail'
import { createRecordView } from '../useRecordView'
import { TITLE } from './records'

/** Sets a test file up, and answers with the list that collects each test's notices. */
export function collectNotices(): string[] {
  const notices: string[] = []
  beforeEach(async () => {
    await loadLocale('en-US')
    localStorage.clear()
    setActivePinia(createPinia())
    notices.length = 0
    for (const type of ['success', 'warning', 'error'] as const) {
      vi.spyOn(toast, type).mockImplementation((text) => {
        notices.push(`${type}: ${String(text)}`)
        return { close: () => undefined }
      })
    }
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
  })
  return notices
}

export function openView(detail: RecordDetail) {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return { ...scope.run(() => createRecordView(detail, () => TITLE))!, close: () => scope.stop() }
}

/** An answer that the test gives when it chooses to. */
export function pending<Answer>() {
  let settle!: { resolve(answer: Answer): void; reject(error: unknown): void }
  const promise = new Promise<Answer>((resolve, reject) => (settle = { resolve, reject }))
  return { promise, ...settle }
}
