/** Where vendors' scripts come from unless a setting says otherwise. The page's content policy needs them too. */
export const VENDOR_SCRIPTS = {
  appleSignIn: 'https://appleid.cdn-apple.com/appleauth/static/jsapi/appleid/1/en_US/appleid.auth.js',
  attribution: 'https://websdk.appsflyer.com',
  googleTag: 'https://www.googletagmanager.com/gtag/js',
  monitoring: 'https://sdk.rum.aliyuncs.com/v2/browser-sdk.js',
  productAnalytics: 'https://us-assets.i.posthog.com/static/array.js',
} as const
