/*
 * Drives `useResource` in a rendered hook against scripted answers and a test clock. `open` queues
 * the answers and each call of `load` takes the next one, repeats after a failure included, so the
 * order of the list is the order of the calls. The tests move time with `pass`, visibility with
 * `show` and props with `change`, then compare the returned state, and often the number of calls,
 * with what the script allows.
 */
import { act, renderHook } from '@testing-library/react'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it, vi } from 'vitest'
import { LoomwellHttpError } from '../loomwell/transport'
import { type PagePlatform, PlatformContext } from '../session/platform'
import { type Load, useResource, type UseResourceOptions } from './useResource'

const failure = (status: number) => new LoomwellHttpError('Not now', undefined, status)

type Props = UseResourceOptions<string> & { load: Load<string> | null }

/** A screen whose deployment gives these answers, one after another. */
function open(answers: (string | Error | Promise<string>)[], options: Omit<Props, 'load'> = {}) {
  const clock = createTestClock()
  const platform = { clock } as unknown as PagePlatform
  const load = vi.fn<Load<string>>(async () => {
    // One read too many gets this text rather than an error, so it replaces the expected `data`.
    const answer = answers.shift() ?? 'nobody asked for this'
    if (answer instanceof Error) throw answer
    return answer
  })
  const initialProps: Props = { load, ...options }
  let draws = 0
  const { result, rerender } = renderHook(
    ({ load: wanted, ...rest }: Props) => {
      draws += 1
      return useResource(wanted, rest)
    },
    {
      initialProps,
      wrapper: ({ children }) => <PlatformContext value={platform}>{children}</PlatformContext>,
    },
  )
  return {
    load,
    now: () => result.current,
    draws: () => draws,
    // Props are built from `load` and `options` each time, so whatever an earlier `change` set is
    // gone unless it is passed again.
    change: (props: Partial<Props>) => act(async () => rerender({ load, ...options, ...props })),
    // `pass(0)` moves no time: it only lets answers that are already there reach the state.
    pass: (ms: number) => act(() => clock.advance(ms)),
  }
}

function lateAnswer() {
  let arrive = (_answer: string) => {}
  const promise = new Promise<string>((resolve) => (arrive = resolve))
  return { promise, arrive: (answer: string) => arrive(answer) }
}

const show = (isHidden: boolean) =>
  act(async () => {
    // The getter has to change before the event, because the listener looks at `document.hidden`
    // when it is called.
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(isHidden)
    document.dispatchEvent(new Event('visibilitychange'))
  })

it('says that the deployment is away, and shows the answer once it is back', async () => {
  const { now, pass } = open([failure(503), failure(0), 'the result'])
  expect(now()).toMatchObject({ data: null, error: null, loading: true })
  await pass(0)
  expect(now()).toMatchObject({ error: { httpStatus: 503 }, loading: false, refreshing: false })
  await pass(10_000)
  expect(now()).toMatchObject({ data: 'the result', error: null })
})

it('repeats what is refused only for the person, and when the window comes back', async () => {
  const { load, now, pass } = open([failure(403), failure(403), 'allowed by now'])
  await pass(60_000)
  expect(now()).toMatchObject({ data: null, error: { httpStatus: 403 }, refreshing: false })
  let retried = Promise.resolve()
  // `void` hands `act` no promise, so it returns at once and the state between question and answer
  // can be checked; `retried` is awaited later.
  act(() => void (retried = now().refresh()))
  expect(now()).toMatchObject({ error: null, loading: true })
  await act(() => retried)
  expect(now()).toMatchObject({ error: { httpStatus: 403 }, loading: false })
  expect(load).toHaveBeenCalledTimes(2)
  await show(false)
  expect(now()).toMatchObject({ data: 'allowed by now', error: null })
})

// Returning to the window reads a fixed resource only while `error` is set. The 404 leaves 'first'
// in `data` but sets `error`, which lets the last `show` through.
it('reads what never changes again only when that was refused the last time', async () => {
  const { load, now, pass } = open(['first', failure(404), 'again'], { isFixed: true })
  await pass(0)
  await show(false)
  expect(load).toHaveBeenCalledTimes(1)
  await act(() => now().refresh())
  expect(now()).toMatchObject({ data: 'first', error: { httpStatus: 404 } })
  await show(false)
  expect(now()).toMatchObject({ data: 'again', error: null })
})

it('keeps what is on screen while a poll fails, and goes on when it has recovered', async () => {
  const answers = ['first', failure(502), 'second', 'last']
  const { load, now, pass } = open(answers, {
    pollMs: (data) => (data === 'last' ? null : 2000),
  })
  await pass(2000)
  expect(now()).toMatchObject({ data: 'first', error: { httpStatus: 502 } })
  // At 3500 ms the next poll, due at about 4000 ms, has not come yet, so 'second' is the repeat of
  // the failed read. That poll then brings 'last', for which `pollMs` returns null, and the calls
  // end at four.
  await pass(1500)
  expect(now()).toMatchObject({ data: 'second', error: null })
  await pass(60_000)
  expect(now().data).toBe('last')
  expect(load).toHaveBeenCalledTimes(4)
})

it('waits for the answer to a poll on a poor line, and asks no second time meanwhile', async () => {
  const late = lateAnswer()
  const { load, now, pass } = open(['first', late.promise], { pollMs: 2000 })
  // Over twenty poll intervals go by here, each skipped because the read is still asking.
  await pass(45_000)
  expect(now()).toMatchObject({ data: 'first', error: null })
  expect(load).toHaveBeenCalledTimes(2)
  late.arrive('second')
  await pass(0)
  expect(now().data).toBe('second')
})

it('does not poll for a window that nobody sees', async () => {
  const { load, now, pass } = open(['first', 'second'], { pollMs: 2000 })
  await pass(0)
  await show(true)
  await pass(600_000)
  expect(load).toHaveBeenCalledTimes(1)
  await show(false)
  expect(now().data).toBe('second')
})

it('is drawn when it opens and with its answer, and not for the question', async () => {
  const { draws, pass } = open(['the result'])
  expect(draws()).toBe(1)
  await pass(0)
  // Opening sets `loading` and `refreshing` to the values they already have, which changes nothing
  // in the store; the answer sets all its fields in one step, hence one more draw.
  expect(draws()).toBe(2)
})

it('drops an answer that comes after a newer read', async () => {
  const late = lateAnswer()
  const { now, pass } = open([late.promise, 'newer'])
  await act(() => now().refresh())
  late.arrive('older')
  await pass(0)
  expect(now().data).toBe('newer')
})

it('takes what a save has answered for newer than a read that is under way', async () => {
  const late = lateAnswer()
  const { now, pass } = open([late.promise])
  act(() => now().replace('saved'))
  late.arrive('from before')
  await pass(0)
  expect(now()).toMatchObject({ data: 'saved', refreshing: false })
})

it('never shows one record under the key of another, but keeps it for another revision', async () => {
  const late = lateAnswer()
  const { now, change, pass } = open(['Ann', late.promise, 'Ben'], { key: 'ann' })
  await pass(0)
  // Only `revision` differs, so the same resource is started again and keeps 'Ann'. A new `key`
  // creates another resource, and the late answer belongs to the stopped one.
  await change({ key: 'ann', revision: 1 })
  expect(now()).toMatchObject({ data: 'Ann', refreshing: true })
  await change({ key: 'ben' })
  expect(now().data).toBe('Ben')
  late.arrive('Ann again')
  await pass(0)
  expect(now().data).toBe('Ben')
  await change({ key: 'ben', load: null })
  expect(now()).toMatchObject({ data: null, loading: false, refreshing: false })
})
