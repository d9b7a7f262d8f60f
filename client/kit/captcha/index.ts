/** The challenge that tells people from programs, before an organisation is created or renamed. */
export { default as CaptchaHost } from './CaptchaHost.vue'
export { CaptchaError } from './vendor'
export { type CaptchaOutcome } from './verification'
