/** Draws one component as the application would, on stores of its own. */
import { createPinia, disposePinia } from 'pinia'
import { type Component, createApp, nextTick } from 'vue'

export interface Screen {
  find(selector: string): HTMLElement | null
  /** The accessible names of all buttons that can be seen, those out of use in brackets. */
  buttons(): string[]
  press(name: string): Promise<void>
  close(): void
}

const nameOf = (button: HTMLButtonElement): string =>
  button.getAttribute('aria-label') ?? button.textContent?.trim() ?? ''

/** Lets answers and renderings that are already due happen. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 8; turn += 1) await nextTick()
}

/** Vue takes a click for older than a button that was drawn in the same millisecond. A faked clock stands still. */
function leaveThisMillisecond(): void {
  const now = Date.now()
  for (let look = 0; look < 100_000 && Date.now() === now; look += 1);
}

export function createStores(): { pinia: ReturnType<typeof createPinia>; dispose(): void } {
  const pinia = createPinia()
  createApp({}).use(pinia)
  return { pinia, dispose: () => disposePinia(pinia) }
}

export async function draw(component: Component, props: Record<string, unknown> = {}): Promise<Screen> {
  const stores = createStores()
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp(component, props).use(stores.pinia)
  app.mount(host)
  await settle()
  const all = (): HTMLButtonElement[] => [...document.querySelectorAll('button')]
  return {
    find: (selector) => document.querySelector<HTMLElement>(selector),
    buttons: () => all().map((button) => (button.disabled ? `[${nameOf(button)}]` : nameOf(button))),
    async press(name) {
      const button = all().find((one) => nameOf(one) === name)
      if (!button) throw new Error(`no button is called ${name}: ${all().map(nameOf).join(', ')}`)
      leaveThisMillisecond()
      button.click()
      await settle()
    },
    close() {
      app.unmount()
      host.remove()
      stores.dispose()
    },
  }
}
