import { randomUUID } from 'node:crypto'
import type { LoginAnswer } from '../../src/shared/service/signIn'
import { fieldsOf } from '../../src/shared/util/record'
import { text, type Answer, type AnyCall } from './http'
import { redeemReferral } from './referral'
import { deviceOf, openSession, sessionsOf } from './sessions'
import { issueToken } from './tokens'
import type { Device, World } from './world'

const DEVICE_LIMIT_REACHED = 1010
const MANAGEMENT_MS = 600_000

/** Somebody whose identity is proven and who is about to be signed in. */
export interface Entrance {
  /** The e-mail address or phone number that names the account. */
  target: string
  loginType: string
  region: string
  device: Device
  /** The referral code that came along, or empty. */
  inviteCode: string
}

/** A sign-in that waits until the account has signed out enough other devices. */
export interface HeldLogin extends Entrance {
  userId: string
  expiresAt: number
}

export const heldLogins = (world: World): Map<string, HeldLogin> => world.area('held logins', () => new Map())

export const regionOf = (call: AnyCall): string => text(call.headers['x-region']) || 'global'

const ownLimit = (world: World, userId: string): { devices: number | null } =>
  world.area(`device limit of ${userId}`, () => ({ devices: null }))

/** How many devices the account may use: its own choice within what the service allows. */
export const deviceLimit = (world: World, userId: string): number =>
  Math.min(ownLimit(world, userId).devices ?? world.settings.maxDevices, world.settings.maxDevices)

export const setDeviceLimit = (world: World, userId: string, limit: number): void =>
  void (ownLimit(world, userId).devices = limit)

export const entranceOf = (call: AnyCall, target: string, loginType: string): Entrance => ({
  target: target.toLowerCase(),
  loginType,
  region: regionOf(call),
  device: deviceOf(call.headers),
  inviteCode: text(fieldsOf(call.body).inviteCode),
})

/** Signs in, or holds the sign-in back when the account is at its device limit. */
export function enter(world: World, entrance: Entrance): Answer<LoginAnswer> {
  const { target, loginType, region, device, inviteCode } = entrance
  const id = world.userId(target)
  const known = sessionsOf(world, id)
  const sameDevice = device.id ? known.filter((session) => session.device.id === device.id) : []
  const activeCount = known.length - sameDevice.length
  const maxDevices = deviceLimit(world, id)
  if (activeCount >= maxDevices) {
    const managementToken = randomUUID()
    const managementExpiresAt = Date.now() + MANAGEMENT_MS
    heldLogins(world).set(managementToken, { ...entrance, userId: id, expiresAt: managementExpiresAt })
    return {
      code: DEVICE_LIMIT_REACHED,
      msg: 'This account is signed in on too many devices',
      data: { managementToken, managementExpiresAt, activeCount, maxDevices },
    }
  }
  for (const session of sameDevice) world.sessions.delete(session.id)
  const newUser = !world.users.has(id)
  world.user({ id, target })
  const sid = randomUUID()
  openSession(world, { id, region, loginType, sid }, device)
  const inviteGift = redeemReferral(world, inviteCode, { userId: id, isNew: newUser })
  return { data: { token: issueToken({ id, region, loginType, sid, target }), newUser, inviteGift } }
}
