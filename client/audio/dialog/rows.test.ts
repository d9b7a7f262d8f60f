/*
 * Checks the plain functions behind the lists, the speaker's meter and the placing of the menu
 * with tables of values. Only the naming of microphones depends on the platform, through
 * window.Capacitor.
 */
import { afterEach, expect, it } from 'vitest'
import { fitMenu } from './menuFit'
import { labelMicrophone, withDefault } from './rows'
import { speakerMeter } from './useSpeaker'

afterEach(() => delete window.Capacitor)

// The columns are the expected name, whether it runs in the phone app, the id, the label and the
// headset's known name. "iPhone Microphone" keeps its label in a browser, as only the app calls
// its own microphone "Phone".
it.each<[string, boolean, string, string, string | null]>([
  ['Default Microphone', false, 'default', 'Standard', null],
  ['Follow system', true, 'default', '', null],
  ['Phone', true, 'android-input:2:7', 'bottom', null],
  ['Phone', true, 'x', 'iPad 麦克风', null],
  ['iPhone Microphone', false, 'x', 'iPhone Microphone', null],
  ['Car of Ada', true, 'x', 'Bluetooth Headset', 'Car of Ada'],
  ['Bluetooth Headset', true, 'x', 'Bluetooth Headset', null],
  ['Unknown Device', false, 'x', '', null],
])('a microphone is called %s (phone: %s, %s, "%s")', (name, isPhone, deviceId, label, headset) => {
  if (isPhone) window.Capacitor = { isNativePlatform: () => true, getPlatform: () => 'android' }
  expect(labelMicrophone({ deviceId, label }, headset)).toBe(name)
})

// Of seven devices, the one without an id and the two made by the shell are dropped. The listed
// "default" falls together with the added row, and the second "one" with the first.
it('lists the default first and once, and nothing that could not or should not be chosen', () => {
  const ids = ['', 'one', 'default', 'Vavuze ZI System Audio', 'Vavuze ZI Translation Mic (Virtual)', 'two']
  const devices = [...ids, 'one'].map((deviceId) => ({ deviceId, label: deviceId }))
  expect(withDefault(devices).map(({ deviceId }) => deviceId)).toEqual(['default', 'one', 'two'])
})

// Values outside 0 to 100 are clamped: 250 gives 51 like 100, and -1 gives 0.
it('the loudest speech fills the meter, a whisper leaves it dark', () => {
  expect([100, 2, 250, -1].map(speakerMeter)).toEqual([51, 0, 51, 0])
})

it.each<[string, number, number, ReturnType<typeof fitMenu>]>([
  ['below, if it fits there', 60, 500, { side: 'bottom', space: 676 }],
  ['below, where there is still more room', 60, 900, { side: 'bottom', space: 676 }],
  ['above a trigger at the bottom', 700, 500, { side: 'top', space: 640 }],
])('a menu stands %s', (_where, top, needed, fitted) => {
  // For a trigger from 60 to 100 there are 800 - 100 - 24 = 676 pixels below and 60 - 36 - 24 = 0
  // above, so even a menu of 900 stays below. From 700 to 740 only 36 remain below, against 640
  // above.
  expect(fitMenu({ top, bottom: top + 40 }, { top: 36, bottom: 800 }, needed)).toEqual(fitted)
})
