export const COPIED_DATA_PREFIX = 'data-motion-copy-'
/** The organisation page's styles read these. */
const ORGANIZATION_ATTRIBUTES = ['data-tab', 'data-label']

export const isOrganizationPage = (element: Element): boolean =>
  element.classList.contains('organization-page')

const withDescendants = (element: Element): Element[] => [element, ...element.querySelectorAll('*')]

/** Nothing that looks for a live element may find the copy. */
function disguise(node: Element, keptNames: readonly string[]): void {
  node.removeAttribute('id')
  // A ticked radio button would take the tick from the live one of its name.
  if (node.matches('input[type=radio]')) node.removeAttribute('name')
  for (const name of node.getAttributeNames()) {
    if (!name.startsWith('data-') || name.startsWith('data-v-') || keptNames.includes(name)) continue
    node.setAttribute(name.replace('data-', COPIED_DATA_PREFIX), node.getAttribute(name) ?? '')
    node.removeAttribute(name)
  }
}

/** Puts a lifeless copy of the element into the layer, in the same place and scrolled alike. */
export function cloneForRouteMotion(element: HTMLElement, layer: HTMLElement): HTMLElement {
  const { left, top, width, height } = element.getBoundingClientRect()
  const offsets = withDescendants(element).map(({ scrollLeft, scrollTop }) => ({ scrollLeft, scrollTop }))
  const copy = element.cloneNode(true) as HTMLElement
  const nodes = withDescendants(copy)
  const keptNames = isOrganizationPage(element) ? ORGANIZATION_ATTRIBUTES : []
  for (const node of nodes) disguise(node, keptNames)

  copy.inert = true
  copy.setAttribute('aria-hidden', 'true')
  Object.assign(copy.style, {
    position: 'absolute',
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
    minHeight: '0',
    margin: '0',
    transform: 'none',
    overflow: 'hidden',
    borderRadius: getComputedStyle(element).borderRadius,
  })
  layer.append(copy)
  for (const [at, offset] of offsets.entries()) {
    if (offset.scrollLeft || offset.scrollTop) Object.assign(nodes[at]!, offset)
  }
  return copy
}
