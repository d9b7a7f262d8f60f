import type { BrowserWindow } from 'electron'
import { vi } from 'vitest'
import type { Channels } from '../../channels'
import type { QuitStop, Shell, ShellService } from '../../shell'

type Handler = (...args: unknown[]) => unknown

/** The channels and quit-time stops of one service, without a shell around them. */
export function serveAlone(serve: ShellService, main: Partial<BrowserWindow> | null = null) {
  const handlers = new Map<string, Handler>()
  const quitStops: QuitStop[] = []
  const channels = {
    answer: vi.fn<Channels['answer']>((name, handler) => void handlers.set(name, handler as Handler)),
  }
  serve({ channels, quitStops, captures: [], windows: { main } } as unknown as Shell)
  return {
    quitStops,
    channels,
    call: async <Answer>(channel: string, ...args: unknown[]): Promise<Answer> =>
      (await handlers.get(channel)!({}, ...args)) as Answer,
  }
}
