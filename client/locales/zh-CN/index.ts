/*
 * Puts each module's whole export under the name it is imported by.
 */
import campaign from './campaign'
import onboarding from './onboarding'

export default {
  campaign,
  onboarding,
}
