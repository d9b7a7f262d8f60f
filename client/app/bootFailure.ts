/*
 * Replaces the content of the app's root element with a plain failure page: a heading, a
 * description and, for the kind `failed` only, a button that reloads. The text keys are built from
 * the kind, so a new kind needs a title and a description in the catalogue.
 */
import { t, type MessageKey } from '@/locales'

export type BootFailureKind = 'unsupported' | 'failed'

function element(tag: string, text: string): HTMLElement {
  const made = document.createElement(tag)
  made.textContent = text
  return made
}

/** The page that stands when the client cannot start: plain elements, no framework to fail with it. */
export function renderBootFailure(
  kind: BootFailureKind,
  container: Element | null = document.getElementById('app'),
): void {
  // Without a container nothing is touched, and the loading cover stays too.
  if (!container) return
  document.getElementById('app-loading')?.remove()
  const key = (name: 'title' | 'description'): MessageKey => `bootFailure.${kind}.${name}`
  const block = document.createElement('div')
  block.className = 'boot-failure'
  block.setAttribute('role', 'alert')
  block.append(element('h1', t(key('title'))), element('p', t(key('description'))))
  if (kind === 'failed') {
    const reload = element('button', t('bootFailure.reload'))
    reload.addEventListener('click', () => location.reload())
    block.append(reload)
  }
  const page = document.createElement('main')
  page.style.height = '100%'
  page.append(block)
  container.replaceChildren(page)
}
