/**
 * Asks for agreement to the privacy policy and terms, with a reminder for those who haven't
 * agreed.
 */
export default {
  title: 'Rovuze Privacy Policy',
  description:
    'Welcome to Rovuze. Please read our Privacy Policy and Terms of Service before you use the service.',
  disagree: 'Disagree',
  agree: 'Agree',
  agreeRequiredMessage: 'Please read and agree to the terms before continuing to use',
}
