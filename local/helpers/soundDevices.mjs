/**
 * The input devices that the tap helper makes. Here they are made in the desktop window alone, by its debugging
 * address: its pages list them, and hear from them what the machine's own sound input gives.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocket } from 'ws'

/** The folder that goes with the window, where it has one. */
const { temporaryFolder = tmpdir() } = JSON.parse(process.env.ROVUZE_DESKTOP_HOST ?? '{}')
const stateFile = join(temporaryFolder, 'sound-devices.json')

function readDevices() {
  try {
    return JSON.parse(readFileSync(stateFile, 'utf8'))
  } catch {
    return {} // none was made yet
  }
}

export const hasDevice = (uid) => uid in readDevices()

export async function addDevice(uid, name) {
  const devices = { ...readDevices(), [uid]: name }
  writeFileSync(stateFile, JSON.stringify(devices))
  await showInWindow(Object.values(devices))
}

export async function removeDevice(uid) {
  const { [uid]: name, ...rest } = readDevices()
  if (!name) return
  writeFileSync(stateFile, JSON.stringify(rest))
  await showInWindow(Object.values(rest))
}

/** The shell's own command line tells where its browser keeps the address. */
function debuggingPort() {
  const folder = readFileSync(`/proc/${process.ppid}/cmdline`, 'utf8')
    .split('\0')
    .find((argument) => argument.startsWith('--user-data-dir='))
    ?.slice('--user-data-dir='.length)
  for (const place of ['Browser', '.']) {
    try {
      return readFileSync(join(folder, place, 'DevToolsActivePort'), 'utf8').split('\n')[0]
    } catch {
      continue // the other host keeps it there
    }
  }
  return undefined
}

async function showInWindow(labels) {
  const port = debuggingPort()
  if (!port) return // a shell without a window, in a test
  const targets = await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()
  const expression = `(${showDevices})(${JSON.stringify(labels)})`
  const pages = targets.filter(({ type }) => type === 'page')
  await Promise.all(pages.map((page) => evaluate(page.webSocketDebuggerUrl, expression)))
}

async function evaluate(address, expression) {
  const socket = new WebSocket(address)
  await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
  socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params: { expression } }))
  await new Promise((resolve) => socket.once('message', resolve))
  socket.close()
}

/** Runs in the page. */
function showDevices(labels) {
  const { mediaDevices } = navigator
  if (!mediaDevices) return
  const idOf = (label) => `played:${label}`
  const own = Symbol.for('played devices')
  if (!mediaDevices[own]) {
    const enumerate = mediaDevices.enumerateDevices.bind(mediaDevices)
    const open = mediaDevices.getUserMedia.bind(mediaDevices)
    mediaDevices.enumerateDevices = async () => [
      ...(await enumerate()),
      ...mediaDevices[own].map((label) => ({
        kind: 'audioinput',
        deviceId: idOf(label),
        groupId: '',
        label,
      })),
    ]
    mediaDevices.getUserMedia = (constraints) => {
      const { deviceId, ...audio } = Object(constraints?.audio)
      const isPlayed = String(deviceId?.exact ?? deviceId).startsWith(idOf(''))
      return open(isPlayed ? { ...constraints, audio } : constraints)
    }
  }
  mediaDevices[own] = labels
  mediaDevices.dispatchEvent(new Event('devicechange'))
}
