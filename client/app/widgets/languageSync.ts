/*
 * Sends the locale to the shell through a queue with a single place. The watch puts each new
 * locale there, and one loop empties it, so calls to the plugin never overlap. After a success
 * with nothing newer waiting, a window event lets the Live Activity update.
 */
import { watch } from 'vue'
import { isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { getCurrentLocale, type Locale } from '@/locales'
import { WIDGET_LANGUAGE_SYNCED_EVENT, widgetPlugin } from './plugin'

let isStarted = false

/** Tells the widgets the interface's language. Of those chosen while one is on its way, the last counts. */
export function startWidgetLanguageSync(): void {
  const plugin = widgetPlugin()
  if (isStarted || !plugin || !isNativeFeatureSupported(NATIVE_FEATURE.IOS_WIDGET_LANGUAGE_SYNC)) return
  isStarted = true
  let pending: Locale | null = null
  let isRunning = false

  const send = async (language: Locale): Promise<void> => {
    try {
      await plugin.syncWidgetLanguage({ language })
      if (!pending) window.dispatchEvent(new Event(WIDGET_LANGUAGE_SYNCED_EVENT))
    } catch {
      console.warn(
        '[Widget language] Native sync failed; will retry on the next language change or App launch.',
      )
    }
  }

  async function pump(): Promise<void> {
    if (isRunning) return
    isRunning = true
    while (pending) {
      const language = pending
      // Emptied before the sending, so a choice made meanwhile is noticed: with ja and then ko
      // chosen during en, only ko follows.
      pending = null
      await send(language)
    }
    isRunning = false
  }

  watch(
    getCurrentLocale,
    (locale) => {
      pending = locale
      void pump()
    },
    { immediate: true },
  )
}
