/*
 * Yields the two contact addresses, from environment variables or, when those are unset or empty,
 * from `SERVICE_DOMAIN`.
 */
import { SERVICE_DOMAIN } from '@/core/region'

declare global {
  interface ImportMetaEnv {
    readonly VITE_SUPPORT_EMAIL?: string
    readonly VITE_SALES_EMAIL?: string
  }
}

export const SUPPORT_EMAIL = import.meta.env.VITE_SUPPORT_EMAIL || `support@${SERVICE_DOMAIN}`
export const SALES_EMAIL = import.meta.env.VITE_SALES_EMAIL || `sales@${SERVICE_DOMAIN}`
