import { computed } from 'vue'
import { isQrScanOffered, useSpeechShareQrScanner } from '@/features/share'

/** The way from the list page to the scanner for invitations. */
export function useScanEntry() {
  const { openSpeechShareQrScanner } = useSpeechShareQrScanner()
  return {
    showScanQrEntry: computed(isQrScanOffered),
    handleScanQrClick: (): void => void openSpeechShareQrScanner(),
  }
}
