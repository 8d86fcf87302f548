import type { DictationOverlayState } from '@shared/bridge'
import doneSound from './done.wav'
import { nextLevel } from './level'
import { followTheme } from './followTheme'
import './pill.css'

/** What is written of the level stays the same below this, and every picture costs the machine something. */
const LEAST_STEP = 0.0005

const stage = document.querySelector<HTMLElement>('.pill-stage')
const sound = new Audio(doneSound)
sound.volume = 0.6
sound.preload = 'none'

let state: DictationOverlayState = 'idle'
let rms = 0
let level = 0
let isMoving = false

function draw() {
  const next = nextLevel(level, rms, state)
  isMoving = state === 'held' ? Math.abs(next - level) > LEAST_STEP : next > 0
  level = next
  stage?.style.setProperty('--level', level.toFixed(3))
  if (isMoving) requestAnimationFrame(draw)
}

function enter(next: DictationOverlayState) {
  if (next === state) return
  state = next
  if (stage) stage.dataset.state = next
  if (next === 'held') {
    rms = 0
    // The browser starts a process for it, which nobody needs who only has dictation switched on.
    sound.preload = 'auto'
  }
  if (next === 'done') {
    sound.currentTime = 0
    sound.play().catch(() => {
      // The text has arrived, with or without a sound.
    })
  }
  if (!isMoving) draw()
}

followTheme()
if (window.overlay) {
  window.overlay.onLevel((next) => {
    rms = next
    if (isMoving) return
    isMoving = true
    requestAnimationFrame(draw)
  })
  window.overlay.onState(enter)
  window.loomwell?.app.signalReady()
} else {
  console.warn('[overlay] The bridge of the program was not found.')
}
