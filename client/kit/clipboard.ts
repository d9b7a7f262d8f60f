/*
 * Copies text through the channel that the platform offers: a desktop bridge first, then an
 * Android plugin, then the browser's own clipboard. One function throws when its channel fails;
 * the other wraps it and turns the outcome into a toast and a boolean.
 */
import {
  NATIVE_FEATURE,
  desktopApi,
  isAndroidApp,
  isNativeFeatureSupported,
  phonePlugin,
} from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { t } from '@/locales'
import { toast } from './toast'

interface TextCopyPlugin {
  copyText(options: { text: string }): Promise<{ copied?: boolean }>
}

/** Puts text on the clipboard by the one way that suits the platform; its failure is the caller's. */
export async function writeClipboardText(text: string): Promise<void> {
  const desktop = desktopApi()
  if (desktop?.writeToClipboard) {
    await desktop.writeToClipboard(text)
    return
  }
  if (isAndroidApp()) {
    // Awaited before the support check below, which decides between the plugin and the browser's
    // clipboard.
    await useVersionStore().initVersionInfo()
    if (isNativeFeatureSupported(NATIVE_FEATURE.ANDROID_TEXT_COPY)) {
      const answer = await phonePlugin<TextCopyPlugin>('RovaraDir')?.copyText({ text })
      // A missing plugin leaves the answer undefined and so fails here like a refusal, without
      // falling back to the browser.
      if (answer?.copied !== true) throw new Error('Native text clipboard rejected the content')
      return
    }
  }
  await navigator.clipboard.writeText(text)
}

export async function copyTextWithFeedback(text: string | null | undefined): Promise<boolean> {
  if (!text) {
    toast.warning(t('utils.copy.nothingToCopy'))
    return false
  }
  try {
    await writeClipboardText(text)
    toast.success(t('support.copySuccess'))
    return true
  } catch (error) {
    console.error('[Clipboard]', error)
    toast.error(t('utils.copy.copyFailed'))
    return false
  }
}

export const normalizeNfc = (text: string | null | undefined): string => text?.normalize('NFC') ?? ''
