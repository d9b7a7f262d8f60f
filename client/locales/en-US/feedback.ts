/**
 * Labels the feedback dialog: three kinds of message, the input, the support link and the thanks
 * after sending.
 */
export default {
  title: 'Feedback',
  tipBug: 'Report a problem',
  tipQuestion: 'Ask a question',
  tipFeature: 'Suggest a feature',
  placeholder: 'Tell us what you think',
  inputPlaceholder: 'Please enter your feedback',
  contactSupport: 'Contact Support',
  send: 'Send',
  submitSuccess: 'Thank you for your feedback',
}
