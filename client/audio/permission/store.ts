import { defineStore } from 'pinia'
import { nextTick, ref } from 'vue'
import { isAndroidApp, phonePlugin } from '@/core/platform'
import { t } from '@/locales'

const RECORD_AUDIO_PERMISSION = 'android.permission.RECORD_AUDIO'

const NOTICE_LEAD_MS = 100

interface PermissionPlugin {
  getPermissionStatus(options: { permission: string }): Promise<{ status?: string } | string>
}

/** The notice that explains, while Android asks for the microphone, what it is needed for. */
export const usePermissionStore = defineStore('permission', () => {
  const visible = ref(false)
  const title = ref('')
  const description = ref('')
  let running = 0

  function showBanner(texts: { title: string; description: string }): void {
    title.value = texts.title
    description.value = texts.description
    visible.value = true
  }

  function hideBanner(): void {
    visible.value = false
  }

  async function getPermissionStatus(permission: string): Promise<string> {
    const answer = await phonePlugin<PermissionPlugin>('Permission')?.getPermissionStatus({ permission })
    return (typeof answer === 'string' ? answer : answer?.status) ?? 'unknown'
  }

  async function needsNotice(): Promise<boolean> {
    if (!isAndroidApp()) return false
    const status = await getPermissionStatus(RECORD_AUDIO_PERMISSION).catch(() => 'unknown')
    return status !== 'granted'
  }

  function showMicrophoneNotice(): void {
    showBanner({ title: t('permission.microphoneTitle'), description: t('permission.microphoneDescription') })
  }

  /** Runs an action that may raise the system's question, with the notice around it. */
  async function withMicrophoneNotice<T>(action: () => Promise<T>): Promise<T> {
    if (!(await needsNotice())) return await action()
    showMicrophoneNotice()
    running += 1
    try {
      await nextTick()
      await noticeIsPainted()
      return await action()
    } finally {
      running -= 1
      if (running === 0) hideBanner()
    }
  }

  return {
    visible,
    title,
    description,
    showBanner,
    hideBanner,
    getPermissionStatus,
    needsNotice,
    showMicrophoneNotice,
    withMicrophoneNotice,
  }
})

/** Two display frames; a page in the background gets none, so a timer ends the wait as well. */
function noticeIsPainted(): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, NOTICE_LEAD_MS)
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        clearTimeout(timer)
        resolve()
      }),
    )
  })
}
