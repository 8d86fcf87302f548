import { expect, it } from 'vitest'
import { createReadingQueue } from './readingQueue'

it('reads what is being said before what was said long ago, each in its order', async () => {
  const queue = createReadingQueue()
  const read: string[] = []
  const add = (text: string, isLive: boolean) => queue.add(async () => void read.push(text), isLive)
  const imported = ['first', 'second', 'third'].map((text) => add(text, false))
  const failed = queue.add(() => Promise.reject(new Error('No model.')), true)
  const spoken = ['now', 'then'].map((text) => add(text, true))
  await expect(failed).rejects.toThrow('No model.')
  await Promise.all([...imported, ...spoken])
  expect(read).toEqual(['first', 'now', 'then', 'second', 'third'])
})
