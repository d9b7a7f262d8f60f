import { fetchAhead } from '@/kit/fetchAhead'
import { default as processorUrl } from './realtimePcmCaptureProcessor.ts?worker&url'

// Into the browser's cache: a new release may take it off the server.
fetchAhead(() => fetch(processorUrl))

const loads = new WeakMap<BaseAudioContext, Promise<void>>()

/** Loads the capture processor into a context: once, shared by all callers, again after a failure. */
export async function ensureRealtimePcmCaptureWorklet(context: BaseAudioContext): Promise<void> {
  if (!context.audioWorklet || typeof AudioWorkletNode === 'undefined') {
    throw new Error('当前运行环境不支持 AudioWorklet，无法启动实时音频采集')
  }
  let load = loads.get(context)
  if (!load) {
    load = context.audioWorklet.addModule(processorUrl)
    loads.set(context, load)
    load.catch(() => loads.delete(context))
  }
  await load
}
