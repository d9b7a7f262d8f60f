/** Versions of this web client. They travel with every request and with every report. */
const WEB_VERSION = '3.0.0'
const WEB_VERSION_CODE = 300000
const WEB_BUILD_VERSION = '26121200'

export const getWebVersion = (): string => WEB_VERSION
export const getWebVersionCode = (): number => WEB_VERSION_CODE
export const getWebBuildVersion = (): string => WEB_BUILD_VERSION
