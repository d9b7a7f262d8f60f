import { callService, type ServiceCallOptions } from '@/core/http'
import type { BodyOf } from '@shared/service/contract'
import { createWithPayment, getCaptchaPolicy } from '@shared/service/organisation'

export const enterpriseApi = {
  getCaptchaPolicy: () => callService(getCaptchaPolicy, {}, { auxiliaryRequest: true, showError: false }),

  createWithPayment: (body: BodyOf<typeof createWithPayment>, options?: ServiceCallOptions) =>
    callService(createWithPayment, { body }, options),
}
