/** A browser opens the built-in microphone even while a headset is worn; this finds the headset's. */
export type Device = Pick<MediaDeviceInfo, 'deviceId' | 'groupId' | 'kind' | 'label'>

export const DEFAULT_DEVICE = 'default'

const VIRTUAL = /virtual|aggregate|虚拟/i
const HEADSET = /earpods|airpods|headset|headphones?|earbuds?|\bFunBuds\b|hands[- ]?free|耳机|耳機|耳麦|耳麥/i

/**
 * `default` and `communications` are aliases of other devices, and an empty id names no device
 * that could be chosen.
 */
const isEligible = ({ deviceId, label }: Device): boolean =>
  !['', DEFAULT_DEVICE, 'communications'].includes(deviceId) && !VIRTUAL.test(label)

export function preferredHeadsetInput(all: readonly Device[], inputs: readonly Device[]): Device | undefined {
  const eligible = inputs.filter(isEligible)
  const headsetOutputs = all.filter(
    (device) => device.kind === 'audiooutput' && isEligible(device) && HEADSET.test(device.label),
  )
  // A microphone with a plain label still counts when it shares its group with a headset output.
  // It must be the only eligible input there, or the choice would be a guess.
  const belongsToHeadset = ({ groupId }: Device): boolean =>
    groupId !== '' &&
    headsetOutputs.some((output) => output.groupId === groupId) &&
    eligible.filter((input) => input.groupId === groupId).length === 1
  const candidates = eligible.filter((input) => HEADSET.test(input.label) || belongsToHeadset(input))
  // Searched in `inputs`, because `eligible` has already dropped the default entry. Its group
  // tells which headset the system prefers; otherwise the first candidate wins, or undefined when
  // there is none.
  const defaultGroup = inputs.find(({ deviceId }) => deviceId === DEFAULT_DEVICE)?.groupId
  return candidates.find(({ groupId }) => groupId && groupId === defaultGroup) ?? candidates[0]
}
