import { readonly, ref } from 'vue'
import { type RouteLocationRaw, useRouter } from 'vue-router'
import { isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { pageOfScannedText } from '../join/destinations'
import { hasNativeScanner, isCameraUnavailable, scanNatively } from './nativeScanner'

const CAMERA_FOR_PAGE = [NATIVE_FEATURE.IOS_QR_SCANNER, NATIVE_FEATURE.ANDROID_QR_SCANNER]

/** A phone has one camera, however many buttons lead to it. */
const isScanning = ref(false)

/** A phone shell that scans by itself, or lends the page its camera. */
export const isQrScanOffered = (): boolean =>
  hasNativeScanner() || CAMERA_FOR_PAGE.some((feature) => isNativeFeatureSupported(feature))

const scanPage = (): RouteLocationRaw => ({ name: RouteName.SCAN_QR, params: { region: getCurrentRegion() } })

/** Scans until a code is one of ours; null when the user gives up or there is no camera. */
async function findPage(): Promise<RouteLocationRaw | null> {
  if (!hasNativeScanner()) return scanPage()
  try {
    for (;;) {
      const text = await scanNatively(t('scanQr.hint'))
      const page = pageOfScannedText(text)
      if (page || !text) return page
      toast.warning(t('scanQr.hint'))
    }
  } catch (error) {
    console.warn('[QrScanner] The native scanner failed', error)
    if (!isCameraUnavailable(error)) return scanPage()
    toast.warning(t('scanQr.cameraUnavailable'))
    return null
  }
}

/** Opens a presentation or a call, whichever the scanned code leads to. */
export function useSpeechShareQrScanner() {
  const router = useRouter()

  async function openSpeechShareQrScanner(): Promise<void> {
    if (isScanning.value) return
    isScanning.value = true
    try {
      const page = await findPage()
      if (page) await router.push(page)
    } catch (error) {
      console.warn('[QrScanner] The page was not opened', error)
    } finally {
      isScanning.value = false
    }
  }

  return { isSpeechShareQrScanning: readonly(isScanning), openSpeechShareQrScanner }
}
