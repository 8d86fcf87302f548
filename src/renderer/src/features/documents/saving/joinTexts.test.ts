import { expect, it } from 'vitest'
import { joinTexts, keepOwnSide } from './joinTexts'

it('keeps all of the own lines, also below a heading that looks like the end of them', () => {
  const mine = 'Plan\n=======\nmine\n\nend'
  const joined = joinTexts(mine, 'Plan\n\nend', 'Other\n\nEnd')
  expect(joined.isClean).toBe(false)
  expect(keepOwnSide(joined.text, mine)).toBe('Plan\n=======\nmine\n\nEnd')
})
