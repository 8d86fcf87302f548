import { createTestHost } from '@loomwell/desktop-host/testing'
import { expect, it, vi } from 'vitest'
import { createTray } from './index'

function start(platform: 'darwin' | 'linux') {
  const host = createTestHost({ platform })
  let isOn = false
  const dictation = {
    isDictationEnabled: () => isOn,
    setDictationEnabled(next: boolean) {
      isOn = next
      tray.refresh()
    },
    copyLastDictation() {},
  }
  const showMainWindow = vi.fn()
  const tray = createTray({ host, dictation, showMainWindow, openDictationSettings() {} })
  return { host, tray, showMainWindow }
}

it('shows and switches dictation', async () => {
  const { host, tray, showMainWindow } = start('linux')
  tray.refresh()
  await tray.show()
  const [shown] = host.trays
  if (!shown) throw new Error('There is no icon.')
  // Black or faint, it would not be seen on a dark panel.
  const colour = () => [...(shown.icon.images[0]?.pixels.subarray(8 * 4, 9 * 4) ?? [])]
  expect([shown.tooltip, ...colour()]).toEqual(['Loomwell — Dictation off', 140, 140, 140, 255])

  shown.choose('Enable dictation')
  expect(shown.tooltip).toBe('Loomwell — Dictation on')
  const [red = 0, green = 0] = colour()
  expect(green).toBeGreaterThan(red + 50)
  expect(shown.menu).toContainEqual(
    expect.objectContaining({ label: 'Enable dictation', checked: true }),
  )
  shown.click()
  expect(showMainWindow).toHaveBeenCalledOnce()
  shown.choose('Quit Loomwell')
  expect(host.log.of('app.quit')).toHaveLength(1)
  tray.remove()
  expect(shown.isDestroyed).toBe(true)
})

it('draws the product’s shape in black, with its corners and its mark left open', async () => {
  const { host, tray, showMainWindow } = start('darwin')
  await tray.show()
  host.trays[0]?.click()
  expect(showMainWindow).not.toHaveBeenCalled()
  const icon = host.trays[0]?.icon
  expect(icon?.isTemplate).toBe(true)
  for (const { size, pixels } of icon?.images ?? []) {
    const alpha = (x: number, y: number) => pixels[(Math.floor(y * size) * size + x * size) * 4 + 3]
    expect(pixels).toHaveLength(size * size * 4)
    expect(pixels.every((value, at) => at % 4 === 3 || value === 0)).toBe(true)
    expect([alpha(0, 0), alpha(0.5, 0)]).toEqual([0, 102])
    expect(alpha(0.5, 0.5)).toBeLessThan(60)
  }
})
