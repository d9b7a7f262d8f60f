import type { AppleSignInRecord, AppleSignInResult } from '@shared/desktop/attribution'
import { isMac } from '@shared/systemName'
import { findMacModule } from '../device/nativeParts'
import { errorText } from '../errorText'
import { loadNativeModule } from './load'

const MODULE = 'rovuze_mac_apple_sign.node'

interface AppleSignInModule {
  signIn(): Promise<Partial<AppleSignInRecord> | null | undefined>
}

async function signIn(): Promise<AppleSignInRecord> {
  if (!isMac) throw new Error('Apple sign in is only available on macOS')
  const path = findMacModule(MODULE)
  if (!path) {
    throw new Error(
      `Packaged macOS Apple sign in native module not found: ${MODULE}. Rebuild the module before packaging.`,
    )
  }
  const record = await (loadNativeModule(path) as AppleSignInModule).signIn()
  if (!record?.identityToken) throw new Error('Apple sign in did not return an identity token')
  return record as AppleSignInRecord
}

interface Failure {
  error?: unknown
  cancelled?: unknown
  domain?: unknown
  code?: unknown
}

/** The module fails with a record of its own where it can say more than an error's text. */
function readFailure(reason: unknown): Failure {
  if (typeof reason === 'object' && reason !== null && 'error' in reason && reason.error) return reason
  return { error: errorText(reason) }
}

/** Never fails: a person who changes their mind is a result like any other. */
export async function signInWithAppleNative(): Promise<AppleSignInResult> {
  try {
    return { success: true, data: await signIn() }
  } catch (reason) {
    const { error, cancelled, domain, code } = readFailure(reason)
    return {
      success: false,
      error: String(error || 'Apple sign in failed'),
      cancelled: cancelled === true,
      domain,
      code,
    }
  }
}
