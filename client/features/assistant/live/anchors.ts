import { shallowRef } from 'vue'

/** The buttons that the feedback can point at. The first one that is drawn counts. */
export function createAnchors() {
  const elements = new Set<HTMLElement>()
  const anchor = shallowRef<HTMLElement>()

  function selectAnchor(): void {
    anchor.value = [...elements].find((element) => element.getBoundingClientRect().width > 0)
  }

  function registerAnchor(element: HTMLElement): void {
    elements.add(element)
    selectAnchor()
  }

  function unregisterAnchor(element: HTMLElement): void {
    elements.delete(element)
    selectAnchor()
  }

  return { anchor, selectAnchor, registerAnchor, unregisterAnchor }
}
