/**
 * Words the checks on form input. Phone and email each have two texts, one for an empty field and
 * one for a malformed value; codeSent is the exception, as it reports a success.
 */
export default {
  phoneRequired: 'Please enter your phone number',
  emailRequired: 'Please enter your email',
  codeRequired: 'Please enter verification code',
  phoneFormat: 'Please enter a valid phone number',
  emailFormat: 'Please enter a valid email',
  codeSent: 'Verification code sent',
  required: 'This field is required',
  taskNameRequired: 'Please enter a task name',
}
