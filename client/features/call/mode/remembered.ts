/** What call mode remembers across reloads. The first screen reads it, and so does the host's store. */
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { readLocalText, writeLocalMark } from '@/core/platform'

const STORAGE_KEY = 'rovuze_phone_mode_enabled'
export const UNSENT_ENDS_KEY = 'rovuze_unsent_call_ends'

export const usePhoneModeSwitch = defineStore('phoneModeSwitch', () => {
  const enabled = ref(readLocalText(STORAGE_KEY) === 'true')
  watch(enabled, (isOn) => writeLocalMark(STORAGE_KEY, String(isOn)), { flush: 'sync' })
  return { enabled }
})
