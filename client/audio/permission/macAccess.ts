import { desktopApi } from '@/core/platform'
import { describeCaptureError } from '../pcm/captureError'

export interface MacMicrophoneAccess {
  granted: boolean
  /** The system's own word, "unsupported" without a shell that knows, "unknown" after a failure. */
  access: string
  errorMessage?: string
}

/** Whether macOS lets the shell use the microphone; asks the user where the shell can. Never fails. */
export async function queryMacMicrophoneAccess(): Promise<MacMicrophoneAccess> {
  const api = desktopApi()
  const query = api?.requestMacMicrophoneAccess ?? api?.getMacVirtualMicStatus
  if (!query) return { granted: true, access: 'unsupported' }
  try {
    const { microphoneAccess } = await query()
    return { granted: microphoneAccess === 'granted', access: microphoneAccess }
  } catch (error) {
    return { granted: false, access: 'unknown', errorMessage: describeCaptureError(error) }
  }
}
