import { beforeEach, expect, it, vi } from 'vitest'
import { RECORDING_FLUSH_COMPLETE, RECORDING_FLUSH_REQUEST } from '@shared/recordingStorage'
import { createDesktopBridge } from './desktopBridge'

type Listener = (event: unknown, ...args: unknown[]) => void

const shell = vi.hoisted(() => ({
  listeners: new Map<string, Listener>(),
  send: vi.fn<(channel: string, ...args: unknown[]) => void>(),
}))
vi.mock('electron', () => ({
  ipcRenderer: {
    send: shell.send,
    on: (channel: string, listener: Listener) => shell.listeners.set(channel, listener),
  },
}))

beforeEach(() => shell.send.mockClear())

it.each<[NodeJS.Platform, boolean, string[]]>([
  ['darwin', false, ['recordingStorage', 'signInWithDesktopMacApple']],
  ['darwin', true, ['recordingStorage', 'masFileAccessCapabilities', 'signInWithDesktopMacApple']],
  ['win32', false, ['recordingStorage', 'shareText']],
  ['linux', false, []],
])(
  'has on %s (store build: %s) %j of the members that depend on the system',
  (platform, isMacStoreBuild, own) => {
    const members = Object.keys(createDesktopBridge({ platform, isMacStoreBuild }))
    const always = Object.keys(createDesktopBridge({ platform: 'linux', isMacStoreBuild: false }))
    expect(members.filter((name) => !always.includes(name))).toEqual(own)
  },
)

it('tells the shell that the flush is over, even when the page failed to flush', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { recordingStorage } = createDesktopBridge({ platform: 'win32', isMacStoreBuild: false })
  recordingStorage!.onFlushRequested(() => Promise.reject(new Error('no disk')))
  shell.listeners.get(RECORDING_FLUSH_REQUEST)!({}, 'flush-1')
  await vi.waitFor(() =>
    expect(shell.send).toHaveBeenCalledExactlyOnceWith(RECORDING_FLUSH_COMPLETE, 'flush-1'),
  )
})
