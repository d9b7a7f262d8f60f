const ROWS = 600
const SCRIPT_MS = 30

/** Keeps the page busier than any screen of ours: script, layout and painting in every frame. */
export function renderHeavily(): () => void {
  const host = document.createElement('div')
  host.style.cssText = 'position: fixed; inset: 0; overflow: hidden; columns: 12'
  const rows = Array.from({ length: ROWS }, () => host.appendChild(document.createElement('p')))
  document.body.append(host)
  let frame = 0
  let request = 0

  function draw(): void {
    const end = performance.now() + SCRIPT_MS
    frame += 1
    while (performance.now() < end) {
      for (const [index, row] of rows.entries())
        row.textContent = `${frame} ${index} `.repeat(1 + (frame % 3))
      host.getBoundingClientRect()
    }
    request = requestAnimationFrame(draw)
  }
  draw()
  return () => {
    cancelAnimationFrame(request)
    host.remove()
  }
}
