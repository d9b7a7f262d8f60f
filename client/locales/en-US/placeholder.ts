/**
 * Prompts for the value that belongs in each empty input.
 */
export default {
  phone: 'Please enter your phone number',
  email: 'Please enter your email',
  verifyCode: 'Please enter verification code',
  taskName: 'Please enter task name',
}
