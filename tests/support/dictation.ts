import { execFileSync } from 'node:child_process'
import type { Page } from 'playwright-core'

export const SPOKEN = 'the budget is ready'
/** The recogniser mishears a word now and then, but not most of them. */
export const HEARD = /budget|ready/
export const HOTKEY = ['Control_L', 'Alt_L']

/** What a person does with their hands. */
export const person = (...actions: string[]) => execFileSync('xdotool', actions, { stdio: 'pipe' })
export const press = (...keys: string[]) => person('keydown', ...keys)
export const release = (...keys: string[]) => person('keyup', ...keys)

/** From now on the program listens in every other one while the keys are held. */
export const switchDictationOn = (page: Page): Promise<void> =>
  page.evaluate(async () => {
    // The page tells what it remembers at a moment of its own.
    Reflect.get(globalThis, 'localStorage').setItem('loomwell.speech.dictation.enabled.v1', 'true')
    const { speech } = Reflect.get(globalThis, 'loomwell')
    await speech.setHotkeyConfig({ keys: ['ControlLeft', 'AltLeft'], mode: 'hold', minHoldMs: 150 })
    await speech.setDictationEnabled(true)
    await speech.preload()
  })
