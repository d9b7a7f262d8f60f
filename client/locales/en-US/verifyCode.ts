/**
 * Labels the code button through its stages; a {count} of 30 shows as "30s".
 */
export default {
  sending: 'Sending',
  getCode: 'Get code',
  resend: 'Resend',
  send: 'Send',
  seconds: '{count}s',
}
