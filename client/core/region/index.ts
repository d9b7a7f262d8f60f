/** The region that the client runs in, and every address that follows from it. */
export {
  getApiBaseUrlForRegion,
  getCurrentApiBaseUrl,
  getCurrentWsBaseUrl,
  getWsBaseUrlForRegion,
  isAllowedSpeechShareOwnerApi,
  isServiceAddress,
} from './addresses'
export { getDeviceCountry } from './country'
export { REGION_CURRENCY } from './currency'
export {
  type ApiEnvironment,
  classifyApiEnvironment,
  isSupportedRegion,
  type Region,
  resolveServiceBaseUrl,
  SERVICE_ENDPOINTS,
  type ServiceBaseRequest,
  SUPPORTED_REGIONS,
} from './endpoints'
export {
  buildSpeechShareViewerUrl,
  getAppleRedirectUrl,
  getPrivacyPolicyUrl,
  getTermsOfServiceUrl,
  getTrustCenterUrl,
  getWebAppOrigin,
} from './links'
export { type RegionSwitchPort, regionSwitchPort } from './ports'
export {
  buildRegionEntryPath,
  getCurrentRegion,
  getSubRegion,
  getTimeZone,
  initRegion,
  isRegionLeftBehind,
  type RegionSwitchOptions,
  switchRegion,
} from './region'
export { configuredBases, DOWNLOAD_PAGE_URL, SERVICE_DOMAIN, WEBSITE_URLS } from './settings'
