/** What a phone shell loads before the first screen. */
import { connectPhoneAudio } from '@/realtime/phone/connect'
import { startWidgetLanguageSync } from '../widgets/languageSync'

// It comes along now, since the first screen may already ask for the microphone.
export { default as PhoneFrame } from './PhoneFrame.vue'

/** Runs once the shell has named its capabilities. */
export function preparePhone(): void {
  connectPhoneAudio()
  startWidgetLanguageSync()
}
