/** What the programs do when all is well. */
import { addDevice, hasDevice, removeDevice } from './soundDevices.mjs'

const MIC = 'rovuze-mac-voice-mic-helper'
const TAP = 'rovuze-mac-virtual-mic-helper'
const LOOPBACK = 'rovuze-win-process-loopback-helper.exe'
const VIRTUAL_MIC = 'rovuze-win-virtual-mic-helper.exe'
const Z_ORDER = 'rovuze-win-pip-z-order-helper.exe'

const SAMPLE_RATE = 48_000
const format = { sampleRate: SAMPLE_RATE, channels: 1 }

/**
 * Gives for each "program command" a function that makes the steps to play. Its argument `option`
 * looks up the value after a flag: `--target-pid 42` gives the text `42`, hence the `Number`
 * around it.
 */
export const lists = {
  // This program has no commands, so its list stands under its name alone and gets the plain
  // arguments, the first being the process to wait for.
  [Z_ORDER]: ([shellId]) => [{ untilProcessEnds: Number(shellId) }],

  [`${MIC} start`]: () => [
    { record: { type: 'ready', ...format, voiceProcessingEnabled: true } },
    { sound: { sampleRate: SAMPLE_RATE } },
  ],

  // The promise goes back to the player, which awaits it before the program can end.
  [`${TAP} start`]: (option) => [{ run: () => addDevice(option('aggregate-uid'), option('aggregate-name')) }],
  [`${TAP} stop`]: (option) => [{ run: () => removeDevice(option('aggregate-uid')) }],
  [`${TAP} status`]: (option) => {
    // One stored device answers for both the aggregate and the tap.
    const exists = hasDevice(option('aggregate-uid'))
    return [{ record: { aggregateExists: exists, tapExists: exists } }]
  },

  [`${LOOPBACK} start`]: (option) => [
    {
      record: {
        type: 'ready',
        ...format,
        targetProcessId: Number(option('target-pid')),
        mode: option('mode'),
      },
    },
    { sound: { sampleRate: SAMPLE_RATE } },
  ],

  [`${VIRTUAL_MIC} status`]: () => [
    {
      record: {
        type: 'status',
        osBuild: 22_631,
        minimumOsBuild: 19_041,
        osSupported: true,
        arch: 'x64',
        processLoopbackSupported: true,
        processLoopbackError: '',
        driverInstalled: true,
        driverVersion: '1.0.0.0',
        devicePresent: true,
        deviceStarted: true,
        deviceProblemCode: 0,
        interfacePresent: true,
        relayReady: true,
        relayProtocolVersion: 1,
        expectedProtocolVersion: 1,
        activeCaptureStreams: 0,
        writers: 0,
      },
    },
  ],
  // Stays alive between `stats` and `stopped` for as long as its input is open.
  [`${VIRTUAL_MIC} run`]: () => [
    { record: { type: 'ready', deviceInterfacePath: 'played' } },
    { record: { type: 'stats', droppedBytes: 0, underrunBytes: 0, activeCaptureStreams: 0 } },
    { untilInputCloses: true },
    { record: { type: 'stopped' } },
  ],
}
