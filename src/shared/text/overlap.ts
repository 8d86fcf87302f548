/**
 * The length of the longest end of `held` that `next` begins with.
 * Linear in the length of `next`, however often a text repeats itself.
 */
export function overlapLength(held: string, next: string): number {
  const tail = next ? held.slice(-next.length) : ''
  // shorter[n]: the longest proper start of `next` that also ends its first n characters.
  const shorter = [0, 0]
  const extend = (matched: number, character: string | undefined) => {
    let length = matched
    while (length > 0 && next[length] !== character) length = shorter[length] ?? 0
    return next[length] === character ? length + 1 : 0
  }
  for (let index = 1; index < next.length; index += 1) {
    shorter.push(extend(shorter[index] ?? 0, next[index]))
  }
  let matched = 0
  for (let index = 0; index < tail.length; index += 1) matched = extend(matched, tail[index])
  return matched
}
