/** The phone shell's own QR scanner. */
import { fieldsOf } from '@shared/util/record'
import {
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  PHONE_PLUGIN,
  phonePlugin,
  repairIosStatusBarLayout,
  restoreIosHostWindow,
} from '@/core/platform'

interface ScannerPlugin {
  /** Rejects with the `code` `cancelled` or `camera_unavailable` where that is the reason. */
  scanQrCode?(options: { prompt: string }): Promise<{ text?: string }>
}

const NATIVE_SCANNERS = [NATIVE_FEATURE.IOS_NATIVE_QR_SCANNER, NATIVE_FEATURE.ANDROID_NATIVE_QR_SCANNER]

const plugin = (): ScannerPlugin | null => phonePlugin<ScannerPlugin>(PHONE_PLUGIN.rovaraDir)

export const hasNativeScanner = (): boolean =>
  NATIVE_SCANNERS.some((feature) => isNativeFeatureSupported(feature)) && Boolean(plugin()?.scanQrCode)

export const isCameraUnavailable = (error: unknown): boolean => fieldsOf(error).code === 'camera_unavailable'

/** Empty when the user has closed the scanner. */
export async function scanNatively(prompt: string): Promise<string> {
  try {
    return (await plugin()?.scanQrCode?.({ prompt }))?.text ?? ''
  } catch (error) {
    if (fieldsOf(error).code === 'cancelled') return ''
    throw error
  } finally {
    await restoreIosHostWindow()
    await repairIosStatusBarLayout()
  }
}
