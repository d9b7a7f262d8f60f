/*
 * Asks for the captcha policy within a time limit and reduces the answer to one of two usable
 * shapes, or to nothing.
 */
import { withinTime } from '@shared/util/time'

const POLICY_LIMIT_MS = 3000

export interface EnterpriseCaptchaPolicy {
  enabled?: boolean | null
  configured?: boolean | null
  region?: string | null
  prefix?: string | null
  sceneId?: string | null
}
type UsablePolicy =
  | { enabled: false }
  | { enabled: true; region: 'cn' | 'sgp'; prefix: string; sceneId: string }

function usable({
  enabled,
  configured,
  region,
  prefix,
  sceneId,
}: EnterpriseCaptchaPolicy): UsablePolicy | undefined {
  // Only an explicit false switches the challenge off; null or a missing flag counts as an
  // incomplete answer.
  if (enabled === false) return { enabled }
  if (!enabled || !configured || !prefix?.trim() || !sceneId?.trim()) return undefined
  return region === 'cn' || region === 'sgp' ? { enabled, region, prefix, sceneId } : undefined
}

/** Nothing for a late, failed or incomplete answer: the request then goes without a token, and the service decides. */
export async function loadCaptchaConfig(
  fetchPolicy: () => Promise<EnterpriseCaptchaPolicy | null | undefined>,
): Promise<UsablePolicy | undefined> {
  try {
    // A null answer becomes an object without fields, which usable turns into undefined.
    return usable((await withinTime(POLICY_LIMIT_MS, fetchPolicy())) ?? {})
  } catch (error) {
    console.warn('[Captcha] No policy:', error)
    return undefined
  }
}
