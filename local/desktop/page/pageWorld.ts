/** Runs in the page's own script world: puts there what the bridge publishes, and leaves nothing else. */
import { answerDisplayCaptures, type DisplayAnswer } from './displayCapture'
import { DISPLAY_CAPTURE, HANDSHAKE, joinWorlds } from './worlds'

function freeze(value: unknown): unknown {
  if (typeof value === 'object' && value !== null && !ArrayBuffer.isView(value)) {
    Object.values(value).forEach(freeze)
    Object.freeze(value)
  }
  return value
}

window.addEventListener(
  HANDSHAKE,
  (event) => {
    const node = (event as MouseEvent).relatedTarget
    if (!node) return
    joinWorlds(node, 'page').onPublish((name, value) => {
      if (name === DISPLAY_CAPTURE) answerDisplayCaptures(value as () => Promise<DisplayAnswer>)
      else Object.defineProperty(window, name, { value: freeze(value), enumerable: true })
    })
  },
  { once: true },
)
