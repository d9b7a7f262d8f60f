/** The device that a request comes from. */
export {
  type AccessDeviceIdentity,
  cachedAccessDeviceIdentity,
  hasDeviceIdentityConsent,
  resolveAccessDeviceIdentity,
} from './identity'
export { type DeviceInfoHeaders, getDeviceInfoHeaders } from './infoHeaders'
