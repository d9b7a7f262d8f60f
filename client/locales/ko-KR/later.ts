/*
 * Gathers the Korean message trees of this part into one list.
 */
import onboarding from './onboarding'

export default [onboarding]
