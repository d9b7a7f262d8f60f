import { useAuthStore, UserApi } from '@/core/account'
import { trackSignupSourceSelected } from '@/core/analytics'

/** Tells the service where the user heard of it; no answers is "unknown". `done` runs if they are still signed in. */
export async function sendSignupSource(answers: readonly string[], done?: () => void): Promise<void> {
  const auth = useAuthStore()
  const { userId } = auth
  const sources = answers.join(',')
  await UserApi.updateUserSource(sources || 'unknown')
  if (!userId || auth.userId !== userId) return
  done?.()
  auth
    .getUserInfo()
    .catch((error: unknown) => console.warn('[Onboarding] The profile was not refreshed:', error))
  trackSignupSourceSelected(userId, sources)
}
