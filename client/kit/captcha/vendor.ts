/** The CAPTCHA service's web script: what it offers, and loading it once for a page. */
import { withinTime } from '@shared/util/time'

export interface CaptchaInstance {
  show(): void
  hide(): void
  startTracelessVerification(): void
}
export interface CaptchaOptions {
  SceneId: string
  mode: 'popup'
  element: string
  button: string
  slideStyle: { width: number; height: number }
  timeout: number
  success(parameter: unknown): void
  fail(): void
  getInstance(instance: CaptchaInstance): void
  onError(): void
  onClose(reason: unknown): void
}

declare global {
  interface Window {
    AliyunCaptchaConfig?: { region: string; prefix: string }
    initAliyunCaptcha?(options: CaptchaOptions): void
  }
  interface ImportMetaEnv {
    readonly VITE_CAPTCHA_SCRIPT?: string
  }
}

/** Also lets the script through the page's content policy; without it there is no challenge. */
const SCRIPT_URL = import.meta.env.VITE_CAPTCHA_SCRIPT
const SCRIPT_LIMIT_MS = 3000

export class CaptchaError extends Error {
  override readonly name = 'CaptchaError'
  declare readonly message: 'captchaFailed' | 'captchaUnavailable'
}

let pending: Promise<void> | undefined

async function insertScript(): Promise<void> {
  if (!SCRIPT_URL) throw new CaptchaError('captchaUnavailable')
  const script = Object.assign(document.createElement('script'), { src: SCRIPT_URL, async: true })
  const loaded = new Promise((resolve, reject) => {
    script.addEventListener('load', resolve)
    script.addEventListener('error', reject)
  })
  document.head.append(script)
  try {
    await withinTime(SCRIPT_LIMIT_MS, loaded)
    if (!window.initAliyunCaptcha) throw new Error('The script defined nothing')
  } catch (cause) {
    script.remove()
    throw new CaptchaError('captchaUnavailable', { cause })
  }
}

/** The script reads its account once, so a page serves one prefix and region for its whole life. */
export async function loadCaptchaScript(prefix: string, region = 'cn'): Promise<void> {
  const known = window.AliyunCaptchaConfig
  if (!prefix || (known && (known.prefix !== prefix || known.region !== region))) {
    throw new CaptchaError('captchaUnavailable')
  }
  window.AliyunCaptchaConfig = { region, prefix }
  if (window.initAliyunCaptcha) return
  await (pending ??= insertScript().finally(() => (pending = undefined)))
}
