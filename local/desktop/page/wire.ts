/**
 * The protocol's bindings carry text only. Values between page and shell become JSON, with marks for what
 * JSON lacks: bytes, `undefined` and numbers without end.
 */
type Marked =
  | { $: 'undefined' }
  | { $: 'number'; text: string }
  | { $: 'bytes' | 'buffer'; base64: string }
  | { $: 'object'; entries: [string, unknown][] }

const CHUNK = 8192

function toBase64(bytes: Uint8Array): string {
  let binary = ''
  for (let at = 0; at < bytes.length; at += CHUNK) {
    binary += String.fromCharCode(...bytes.subarray(at, at + CHUNK))
  }
  return btoa(binary)
}

const fromBase64 = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0))

/** What Electron can't copy between its worlds and processes, it refuses in these words. */
export function clone<Value>(value: Value): Value {
  try {
    return structuredClone(value)
  } catch {
    throw new Error('An object could not be cloned.')
  }
}

const isPlain = (value: object): boolean => [Object.prototype, null].includes(Object.getPrototypeOf(value))

function pack(value: unknown): unknown {
  switch (typeof value) {
    case 'undefined':
      return { $: 'undefined' } satisfies Marked
    case 'number':
      return Number.isFinite(value) ? value : ({ $: 'number', text: String(value) } satisfies Marked)
    case 'string':
    case 'boolean':
      return value
    case 'object':
      break
    default:
      throw new TypeError(`A ${typeof value} can't be sent between page and shell`)
  }
  if (value === null) return null
  if (Array.isArray(value)) return value.map(pack)
  if (value instanceof ArrayBuffer) {
    return { $: 'buffer', base64: toBase64(new Uint8Array(value)) } satisfies Marked
  }
  if (ArrayBuffer.isView(value)) {
    const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
    return { $: 'bytes', base64: toBase64(bytes) } satisfies Marked
  }
  if (!isPlain(value)) throw new TypeError(`The stand-in can't carry a ${value.constructor.name}`)
  const entries = Object.entries(value).map(([key, item]): [string, unknown] => [key, pack(item)])
  return '$' in value ? ({ $: 'object', entries } satisfies Marked) : Object.fromEntries(entries)
}

function unpack(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(unpack)
  if (typeof value !== 'object' || value === null) return value
  if (!('$' in value)) {
    return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, unpack(item)]))
  }
  const marked = value as Marked
  switch (marked.$) {
    case 'undefined':
      return undefined
    case 'number':
      return Number(marked.text)
    case 'bytes':
      return fromBase64(marked.base64)
    case 'buffer':
      return fromBase64(marked.base64).buffer
    case 'object':
      return Object.fromEntries(marked.entries.map(([key, item]) => [key, unpack(item)]))
  }
}

export const encode = (value: unknown): string => JSON.stringify(pack(clone(value)))
export const decode = (text: string): unknown => unpack(JSON.parse(text))

/** What the bridge's side of a page tells the shell. */
export type PageMessage =
  | { kind: 'invoke'; id: number; channel: string; args: unknown[] }
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'display'; id: number }
  | { kind: 'theme'; isDark: boolean }
  | { kind: 'focus'; isFocused: boolean }
  | { kind: 'pointer'; isInside: boolean }
  | { kind: 'screen'; workArea: { x: number; y: number; width: number; height: number } }

/** What the shell tells the bridge's side of a page. */
export type ShellMessage =
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; message: string }
  | { kind: 'event'; channel: string; args: unknown[] }

/** Script world of the bridge, its way to the shell, and the shell's way to it. */
export const BRIDGE_WORLD = 'rovuze-bridge'
export const TO_SHELL = 'rovuzeToShell'
export const FROM_SHELL = 'rovuzeFromShell'
