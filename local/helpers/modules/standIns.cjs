/**
 * Stand in for the native modules of macOS and Windows on a machine that only plays these systems. Each
 * writes its calls to the shell's output, where a test can read them.
 */
const tell = (call, ...args) => console.log(`[stand-in] ${call}`, JSON.stringify(args))

module.exports = {
  windowsShare: { show: (_windowHandle, title, text) => tell('share', title, text) },
  /** The local service takes an address for a token. */
  appleSignIn: { signIn: async () => ({ identityToken: 'ada@apple.example' }) },
  appReview: { requestReview: () => tell('requestReview') },
  attribution: {
    initialize: (_devKey, appId, options) => tell('initialize', appId, options),
    setCustomerUserId: (id) => tell('setCustomerUserId', id),
    logEvent: (name, values) => tell('logEvent', name, values),
  },
}
