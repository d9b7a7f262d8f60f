/** The mask over the whole window while a call to the service is under way. */
import { ElLoading } from 'element-plus/es/components/loading/index.mjs'
import 'element-plus/es/components/loading/style/css'
import type { loadingPort } from '@/core/http'

export const openLoadingMask: typeof loadingPort.open = ({ onboardingLight, ...settings }) =>
  ElLoading.service({ ...settings, customClass: onboardingLight ? 'onboarding-light' : '' })
