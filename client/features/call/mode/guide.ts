import { useEventListener } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref, shallowReactive, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'
import { readLocalText, writeLocalMark } from '@/core/platform'

const SEEN = 'rovuze_phone_mode_seen:'
const TUTORIAL = 'rovuze_phone_mode_tutorial_v1:'

/** Whether an account has found call mode yet, and whether it has been shown how it works. */
export const usePhoneModeGuideStore = defineStore('phoneModeGuide', () => {
  const auth = useAuthStore()
  const identity = computed(() => (auth.token ? credentialIdentityKey(auth.token) : ''))
  /** Beside the storage, which may refuse, and which nothing can watch. */
  const marked = shallowReactive(new Set<string>())
  const tutorialVisible = ref(false)

  function isDue(flag: string): boolean {
    const key = flag + identity.value
    return identity.value !== '' && !marked.has(key) && readLocalText(key) !== '1'
  }

  /** Answers whether the mark is new. */
  function mark(flag: string): boolean {
    if (!isDue(flag)) return false
    marked.add(flag + identity.value)
    writeLocalMark(flag + identity.value, '1')
    return true
  }

  watch(identity, () => (tutorialVisible.value = false), { flush: 'sync' })
  useEventListener(
    'storage',
    ({ key, newValue }) => key === SEEN + identity.value && newValue === '1' && marked.add(key),
  )

  return {
    showGuide: computed(() => isDue(SEEN)),
    tutorialVisible,
    markSeen: () => void mark(SEEN),
    markTutorialSeen: () => void mark(TUTORIAL),
    openTutorialOnce(): void {
      if (mark(TUTORIAL)) tutorialVisible.value = true
    },
  }
})
