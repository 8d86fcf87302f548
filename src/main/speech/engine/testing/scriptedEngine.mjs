// Speaks the engine's protocol and does what the test writes into a request's field `act`.
import { createInterface } from 'node:readline'

const say = (message) => process.stdout.write(`${JSON.stringify(message)}\n`)
/**
 * Answers hold this same array, so a held answer also lists requests that came after it.
 */
const received = []
/**
 * Room for one answer; a second `hold` would overwrite the first.
 */
let held = null

createInterface({ input: process.stdin }).on('line', (line) => {
  const request = JSON.parse(line)
  received.push(request)
  const { id, act } = request
  const answer = { id, ok: true, result: { received, pid: process.pid } }
  // Exits without answering, leaving the request open on the other side.
  if (act === 'die') process.exit(3)
  if (act === 'ignore') return
  if (act === 'refuse') return say({ id, ok: false, error: { message: 'No.', kind: 'refused' } })
  if (act === 'hold') {
    held = answer
    return
  }
  if (act === 'babble') {
    process.stdout.write('not JSON\n')
    // An answer to an id that the tests do not use.
    say({ id: 'req999', ok: true })
    say({ event: 'text', text: 'hello' })
  }
  say(answer)
  // Sent after the current answer, which reverses the order of the two requests.
  if (held) say(held)
  held = null
})
