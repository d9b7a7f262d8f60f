import { useUserConfigStore } from '@/core/deviceSettings'

/** A meeting that listens through the virtual microphone must hear this clip. Never fails. */
export async function keepVirtualMicConnected(): Promise<void> {
  const audioSource = () => useUserConfigStore().config.audioSource
  if (!audioSource().virtualMicEnabled) return
  try {
    const virtualMic = await import('@/audio/virtualMic')
    await Promise.all([
      virtualMic.ensureMacSystemVirtualMicConnected(audioSource()),
      virtualMic.ensureWindowsSystemVirtualMicRelay(audioSource),
    ])
  } catch (error) {
    console.warn('[TTS] the virtual microphone was not checked:', error)
  }
}
