/**
 * Tells apart a sign-in that could not start and a QR code that did not load.
 */
export default {
  binding: 'WeChat binding...',
  logging: 'WeChat login...',
  initFailed: 'WeChat sign-in could not be started',
  loadFailed: 'The QR code could not be loaded',
  loading: 'Loading the QR code...',
}
