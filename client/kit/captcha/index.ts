/** The challenge that tells people from programs, before an organisation is created or renamed. */
export { default as CaptchaHost } from './CaptchaHost.vue'
export { type EnterpriseCaptchaPolicy, loadCaptchaConfig } from './policy'
export { CaptchaError, loadCaptchaScript } from './vendor'
export { type CaptchaOutcome, type CaptchaVerificationRequest, runCaptchaVerification } from './verification'
