/** Draws one frame. `time` in milliseconds, `step` in seconds, all lengths in CSS pixels. */
export type Scene = (pen: CanvasRenderingContext2D, time: number, step: number) => void

const between = (least: number, most: number): number => least + Math.random() * (most - least)

const dot = (pen: CanvasRenderingContext2D, x: number, y: number, radius: number): void => {
  pen.beginPath()
  pen.arc(x, y, radius, 0, 2 * Math.PI)
  pen.fill()
}

const snowfall = (width: number, height: number): Scene => {
  const flakes = Array.from({ length: 44 }, () => ({
    x: between(0, width),
    y: between(0, height),
    radius: between(1, 2.8),
    speed: between(16, 42),
    phase: between(0, 6.28),
    sway: between(8, 26),
  }))
  return (pen, _, step) => {
    pen.fillStyle = 'rgba(168,186,208,.75)'
    for (const flake of flakes) {
      flake.y += flake.speed * step
      flake.phase += 0.8 * step
      if (flake.y > height + 4) Object.assign(flake, { x: between(0, width), y: -4 })
      dot(pen, flake.x + Math.sin(flake.phase) * flake.sway, flake.y, flake.radius)
    }
  }
}

/** One at a time: it is gone long before the next is due. */
const shootingStars = (width: number, height: number): Scene => {
  let due = performance.now() + between(3500, 9500)
  let star = { x: 0, y: 0, vx: 0, vy: 0, life: 0 }
  return (pen, time, step) => {
    if (time > due) {
      due = time + between(6000, 15_000)
      const [x, y] = [width * between(0.15, 0.85), height * between(0.05, 0.3)]
      star = { x, y, vx: -between(180, 320), vy: between(90, 160), life: 1 }
    }
    star.life -= 0.9 * step
    if (star.life <= 0) return
    star.x += star.vx * step
    star.y += star.vy * step
    const tail = [star.x - 0.55 * star.vx, star.y - 0.55 * star.vy] as const
    const light = pen.createLinearGradient(star.x, star.y, ...tail)
    light.addColorStop(0, `rgba(255,255,255,${(star.life * 0.9).toFixed(3)})`)
    light.addColorStop(1, 'rgba(255,255,255,0)')
    pen.strokeStyle = light
    pen.lineWidth = 1.4
    pen.beginPath()
    pen.moveTo(star.x, star.y)
    pen.lineTo(...tail)
    pen.stroke()
  }
}

const nightSky = (width: number, height: number): Scene => {
  const stars = Array.from({ length: 96 }, () => ({
    x: between(0, width),
    y: between(0, height * 0.82),
    radius: between(0.5, 1.8),
    phase: between(0, 6.28),
    speed: between(0.4, 1.5),
  }))
  const shoot = shootingStars(width, height)
  return (pen, time, step) => {
    for (const { x, y, radius, phase, speed } of stars) {
      const alpha = 0.35 + 0.55 * (0.5 + 0.5 * Math.sin((time / 1000) * speed + phase))
      pen.fillStyle = `rgba(226,235,252,${alpha.toFixed(3)})`
      dot(pen, x, y, radius)
    }
    shoot(pen, time, step)
  }
}

export const SCENES = { snow: snowfall, dusk: nightSky }

export type FxMode = keyof typeof SCENES
