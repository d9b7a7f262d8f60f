import { computed, ref, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { maskAccountIdentifier } from './maskAccountIdentifier'

/** The user's identifiers as the screen shows them: masked, until this user asks for them in full. */
export function useAccountIdentity() {
  const auth = useAuthStore()
  const isRevealed = ref(false)
  watch(
    () => auth.user?.id,
    () => (isRevealed.value = false),
  )

  const identity = computed(() => {
    const { nickname, username, email, phone, avatar } = auth.user ?? {}
    const account = username || email || phone || ''
    const shown = (text?: string | null): string =>
      isRevealed.value ? (text ?? '') : maskAccountIdentifier(text ?? '')
    return {
      nickname: nickname ?? '',
      avatar: avatar ?? '',
      initial: ([...account][0] ?? '').toUpperCase(),
      account: shown(account),
      email: shown(email),
      phone: shown(phone),
      /** What an administrator needs to add the user. Never masked. */
      contact: email || phone || '',
    }
  })

  return { identity, isRevealed }
}
