/*
 * Interprets device labels, ids and types for the listing, diagnostics and capture code. Labels
 * are first brought to one spelling, and the hint patterns and the merging of speakers both rely
 * on that form.
 */
import type { AudioDeviceOption, DiagnosticProperties } from '../types'

/**
 * "  My   Buds " becomes "my buds"; a label of blanks alone becomes the empty string, which
 * callers treat as unnamed.
 */
export const normalizeDeviceLabel = (label: string): string => label.trim().toLowerCase().replace(/\s+/g, ' ')

/** Makers of virtual devices explain most silent captures. */
const HINTS: Record<string, RegExp> = {
  vb_cable: /\bcable\b|vb-audio|vb cable/,
  cable_input: /cable in/,
  cable_output: /cable out/,
  voicemeeter: /voicemeeter|voice meeter/,
  blackhole: /blackhole/,
  loopback: /loopback/,
  realtek: /realtek/,
  communications: /communications|通信/,
}

export function describeVirtualDeviceHints(
  label: string | null | undefined,
  prefix: string,
): DiagnosticProperties {
  // The patterns are lower case and carry no i flag, so an unnormalised label would miss them. A
  // missing label matches none.
  const normalized = normalizeDeviceLabel(label ?? '')
  return Object.fromEntries(
    Object.entries(HINTS).map(([name, hint]) => [`${prefix}_hint_${name}`, hint.test(normalized)]),
  )
}

export function describeDeviceListHints(devices: readonly AudioDeviceOption[]): DiagnosticProperties {
  // Each label is tested on its own, so a pattern can not match across two devices.
  const labels = devices.map(({ label }) => normalizeDeviceLabel(label))
  return Object.fromEntries(
    Object.entries(HINTS).map(([name, hint]) => [
      `audio_device_list_has_${name}`,
      labels.some((label) => hint.test(label)),
    ]),
  )
}

/** The system's default where the list names it, else the first. */
export const pickDefaultAudioDeviceId = (devices: readonly { deviceId: string }[]): string | undefined =>
  (devices.find(({ deviceId }) => deviceId === 'default') ?? devices[0])?.deviceId

/** The user allowed a microphone, so every input shows its name; and the excluded one is gone. */
export function hasLabelledAudioInputs(
  devices: readonly Pick<MediaDeviceInfo, 'kind' | 'deviceId' | 'label'>[],
  excludedId?: string | null,
): boolean {
  // The length check below matters because every() is true for an empty list.
  const inputs = devices.filter(({ kind }) => kind === 'audioinput')
  return (
    inputs.length > 0 &&
    inputs.every(({ deviceId, label }) => deviceId !== '' && label !== '' && deviceId !== excludedId)
  )
}

/**
 * Matched as parts of the type, so "BLUETOOTH_SCO" counts through "bluetooth". A missing type
 * gives false.
 */
const HEADSET_TYPES = ['bluetooth', 'wired_headset', 'usb_headset']

export const isBluetoothOrHeadsetType = (type: string | null | undefined): boolean =>
  HEADSET_TYPES.some((known) => type?.toLowerCase().includes(known))
