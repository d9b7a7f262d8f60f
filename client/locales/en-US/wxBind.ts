/**
 * Words the linking of a WeChat account. scanDefaultAgree runs on into the agreement names, and
 * bindFailed ends in a colon and a space to take the reason.
 */
export default {
  authorizeConnect: 'Authorize and connect',
  connect: 'Connect',
  scanDefaultAgree: 'By scanning the QR code you agree to the',
  userAgreement: 'User Agreement',
  privacyAgreement: 'Privacy Agreement',
  bindSuccess: 'WeChat linked',
  bindFailed: 'Failed to link WeChat: ',
}
