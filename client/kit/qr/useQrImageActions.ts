/** Copies, shares or downloads a QR image by the best means of the platform. Nothing here throws. */
import { computed, ref } from 'vue'
import { fieldsOf } from '@shared/util/record'
import {
  copyImageNatively,
  desktopApi,
  isApp,
  isNativeFeatureSupported,
  isPhoneBrowser,
  NATIVE_FEATURE,
  shareFileNatively,
} from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { t } from '@/locales'
import { writeClipboardText } from '../clipboard'
import { toast } from '../toast'
import { downloadDataUrl, qrDataUrlToBlob, shareImageFile, writeImageToClipboard } from './imageDelivery'

/**
 * `failed` also stands for a call refused because another action is running or there is no image
 * yet.
 */
export type QrCopyResult = 'image-copied' | 'link-copied-fallback' | 'failed'
export type QrDownloadResult = 'shared' | 'cancelled' | 'downloaded' | 'upgrade-required' | 'failed'

/**
 * Functions instead of values, so that each action works with the image, name and link of the
 * moment it is called.
 */
export interface QrImageActionsOptions {
  getDataUrl(): string
  getFilename(): string
  /** Copied in place of an image that can't be. */
  getFallbackText(): string
}

/**
 * Support for any one feature of a list is enough to take the native way.
 */
const NATIVE_COPY = [NATIVE_FEATURE.IOS_QR_IMAGE_COPY, NATIVE_FEATURE.ANDROID_QR_IMAGE_COPY]
const NATIVE_SHARE = [NATIVE_FEATURE.IOS_FILE_SHARE, NATIVE_FEATURE.ANDROID_FILE_SHARE]

/**
 * Prefers the desktop's or phone's own clipboard to the browser's. A native refusal comes as a
 * falsy answer and is turned into an error, so that the caller treats it like any other failure
 * and copies the link.
 */
async function copyImage(image: Blob, filename: string): Promise<void> {
  const isNative =
    desktopApi()?.copyImageToClipboard || NATIVE_COPY.some((feature) => isNativeFeatureSupported(feature))
  if (!isNative) return writeImageToClipboard(image)
  if (!(await copyImageNatively(image, filename)))
    throw new Error('Native image clipboard rejected the image')
}

async function copyLinkInstead(link: string): Promise<QrCopyResult> {
  try {
    // Thrown so that an empty link ends in the same message and result as a failed copy.
    if (!link) throw new Error('There is no link')
    await writeClipboardText(link)
    toast.warning(t('speechShare.qrCopyLinkFallback'))
    return 'link-copied-fallback'
  } catch (error) {
    console.warn('[QrImageActions] Failed to copy the link', error)
    toast.warning(t('common.copyFailed'))
    return 'failed'
  }
}

/**
 * Tries the native share sheet, then the browser's on phones, then a download. Errors are left to
 * `downloadQrImage`, which turns them into results.
 */
async function deliverImage(dataUrl: string, filename: string): Promise<QrDownloadResult> {
  const image = qrDataUrlToBlob(dataUrl)
  if (NATIVE_SHARE.some((feature) => isNativeFeatureSupported(feature))) {
    return shareFileNatively(image, filename)
  }
  // False here means that files can't be shared, and the next way is tried. A dismissed sheet
  // rejects instead, so no download follows it.
  if ((isApp() || isPhoneBrowser()) && (await shareImageFile(image, filename))) return 'shared'
  // Inside an app the download link isn't tried, and the user is told to upgrade; a phone's
  // browser goes on to the download.
  if (isApp()) {
    toast.warning(t('transTaskPage.downloadRequiresUpgrade'))
    return 'upgrade-required'
  }
  downloadDataUrl(dataUrl, filename)
  return 'downloaded'
}

export function useQrImageActions({ getDataUrl, getFilename, getFallbackText }: QrImageActionsOptions) {
  // Shared by copying and downloading, so neither can start while the other runs.
  const qrActionLoading = ref(false)
  const qrCapabilityLoading = ref(false)
  // Outside an app there is nothing to find out, so the actions are ready from the start. In an
  // app they stay disabled until `prepareQrActions` has run.
  const qrCapabilityReady = ref(!isApp())
  let preparing: Promise<void> | undefined

  // A failure is only logged and still ends as ready: the actions then work with what is known,
  // where otherwise they would stay disabled.
  async function readCapabilities(): Promise<void> {
    qrCapabilityLoading.value = true
    try {
      await useVersionStore().initVersionInfo()
    } catch (error) {
      console.warn('[QrImageActions] Failed to initialize native capabilities', error)
    }
    qrCapabilityReady.value = true
    qrCapabilityLoading.value = false
  }

  async function prepareQrActions(): Promise<void> {
    // Callers that come while the reading is under way wait for the same promise, so the versions
    // are asked for once.
    if (!qrCapabilityReady.value) await (preparing ??= readCapabilities())
  }

  async function copyQrImage(): Promise<QrCopyResult> {
    // Nothing is awaited between this check and setting the flag, so two calls can't both pass.
    if (qrActionLoading.value) return 'failed'
    if (!getDataUrl()) {
      toast.warning(t('speechShare.linkUnavailable'))
      return 'failed'
    }
    qrActionLoading.value = true
    try {
      await copyImage(qrDataUrlToBlob(getDataUrl()), getFilename())
      toast.success(t('support.copySuccess'))
      return 'image-copied'
    } catch (error) {
      console.warn('[QrImageActions] Failed to copy QR image', error)
      // Awaited here so that `finally` clears the flag only after the link has been copied; a bare
      // return would free the actions too early.
      return await copyLinkInstead(getFallbackText())
    } finally {
      qrActionLoading.value = false
    }
  }

  async function downloadQrImage(): Promise<QrDownloadResult> {
    // Unlike copying, this says nothing to the user when there is no image.
    if (qrActionLoading.value || !getDataUrl()) return 'failed'
    qrActionLoading.value = true
    try {
      // Without `await` a rejection would pass by the `catch` below and reach the caller.
      return await deliverImage(getDataUrl(), getFilename())
    } catch (error) {
      // Closing the share sheet is the user's choice, so it is neither logged nor reported as a
      // failure.
      if (fieldsOf(error).name === 'AbortError') return 'cancelled'
      console.error('[QrImageActions] Failed to deliver QR image', error)
      toast.warning(t('transTaskPage.downloadFailed'))
      return 'failed'
    } finally {
      qrActionLoading.value = false
    }
  }

  return {
    qrActionLoading,
    qrCapabilityLoading,
    qrCapabilityReady,
    qrActionsDisabled: computed(() => qrActionLoading.value || !qrCapabilityReady.value),
    prepareQrActions,
    copyQrImage,
    downloadQrImage,
  }
}
