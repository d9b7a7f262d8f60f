/** One burst of confetti. Its motion is counted in steps of a 60 Hz frame, so it looks the same on any display. */
const PARTICLES = 90
const PALETTE = ['#26ccff', '#a25afd', '#ff5e7e', '#88ff5a', '#fcff42', '#ffa62d']
const FRAME_MS = 1000 / 60
const MOST_FRAMES_AT_ONCE = 3
const BURST_STEPS = 160
/**
 * At 60 frames a second the clock grows by about 0.93 a frame, so the 160 steps last about 172
 * frames, or 2.9 seconds.
 */
export const CONFETTI_FRAME_STEP = BURST_STEPS / 172
const DRAG = 0.92
const GRAVITY = 0.8
const FLUTTER = 0.13

function createParticle(x: number, y: number, spread: number, random: () => number) {
  // Between -140 and -40 degrees. Canvas y grows downwards, so every particle starts upwards.
  const angle = ((-90 + (random() - 0.5) * 100) * Math.PI) / 180
  const speed = 14 + random() * 16
  return {
    x,
    y,
    vx: Math.cos(angle) * speed * 1.12 * spread,
    vy: Math.sin(angle) * speed,
    rotation: random() * Math.PI,
    spin: (random() - 0.5) * 0.25,
    phase: random() * 2 * Math.PI,
  }
}

export function createBurst(x: number, y: number, spread: number, random: () => number = Math.random) {
  const particles = Array.from({ length: PARTICLES }, () => createParticle(x, y, spread, random))
  let clock = 0
  let lastFrameAt: number | undefined

  /** Moves on to the frame at this time; false once the burst is over. */
  function advance(nowMs: number): boolean {
    // The first call counts as one frame, and a frame at 120 Hz as 0.5. A gap above 50 ms counts
    // as three frames, so the particles don't leap after a pause.
    const frames =
      lastFrameAt === undefined ? 1 : Math.min((nowMs - lastFrameAt) / FRAME_MS, MOST_FRAMES_AT_ONCE)
    const steps = frames * CONFETTI_FRAME_STEP
    // As a power, the drag of two half steps multiplies to that of one whole step.
    const drag = DRAG ** steps
    lastFrameAt = nowMs
    clock += steps
    for (const particle of particles) {
      particle.vx *= drag
      particle.vy = particle.vy * drag + GRAVITY * steps
      particle.x += particle.vx * steps
      particle.y += particle.vy * steps
      particle.rotation += particle.spin * steps
    }
    return clock < BURST_STEPS
  }

  function draw(context: CanvasRenderingContext2D): void {
    // A canvas ignores a negative alpha and would keep the former value, hence the clamp for a
    // clock past 160.
    context.globalAlpha = Math.max(0, 1 - clock / BURST_STEPS)
    for (const [index, particle] of particles.entries()) {
      context.save()
      context.translate(particle.x, particle.y)
      context.rotate(particle.rotation)
      // The cosine runs between 1 and -1, so the shape flattens, flips and opens again as if it
      // tumbled.
      context.scale(1, Math.cos(clock * FLUTTER + particle.phase))
      context.fillStyle = PALETTE[index % PALETTE.length]!
      context.beginPath()
      // The palette has an even number of colours, so each colour keeps to one shape.
      if (index % 2 === 0) context.ellipse(0, 0, 3, 4, 0, 0, 2 * Math.PI)
      else context.rect(-3, -4, 6, 8)
      context.fill()
      context.restore()
    }
  }

  // Scales positions only; speeds and the clock stay as they are.
  function stretch(byX: number, byY: number): void {
    for (const particle of particles) {
      particle.x *= byX
      particle.y *= byY
    }
  }

  return { advance, draw, stretch }
}

export type Burst = ReturnType<typeof createBurst>
