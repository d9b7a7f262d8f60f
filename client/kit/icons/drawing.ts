import type { ObjectDirective } from 'vue'
import { type IconName, iconSprite } from './sprite'

const parsed = new Map<IconName, Node[]>()

/** A page shows dozens of icons, and copying nodes is much cheaper than parsing their markup each time. */
function draw(svg: SVGElement, name: IconName): void {
  const nodes = parsed.get(name)
  if (nodes) return svg.replaceChildren(...nodes.map((node) => node.cloneNode(true)))
  // Our own constants, never text from outside.
  svg.innerHTML = iconSprite[name]
  parsed.set(
    name,
    [...svg.childNodes].map((node) => node.cloneNode(true)),
  )
}

export const vDrawing: ObjectDirective<SVGElement, IconName> = {
  beforeMount: (svg, { value }) => draw(svg, value),
  beforeUpdate(svg, { value, oldValue }) {
    if (value !== oldValue) draw(svg, value)
  },
}
