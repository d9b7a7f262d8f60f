/*
 * Lists the onboarding and order texts side by side, not merged.
 */
import onboarding from './onboarding'
import orders from './orders'

export default [onboarding, orders]
