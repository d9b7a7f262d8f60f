/** Organisations: creating one, and the challenge that guards it. */
import * as v from 'valibot'
import { defineCall, id, nullish, object, optional } from './contract'

export const getCaptchaPolicy = defineCall('GET /enterprise/captcha_policy', {
  answer: object({
    enabled: nullish(v.boolean()),
    configured: nullish(v.boolean()),
    region: nullish(v.string()),
    prefix: nullish(v.string()),
    sceneId: nullish(v.string()),
  }),
})

export const createWithPayment = defineCall('POST /enterprise/create_with_payment', {
  body: object({ name: v.string(), money: v.number(), captchaVerifyParam: optional(v.string()) }),
  answer: object({ enterpriseId: id }),
})
