/** The same numbers from 0 to 1 for the same seed. */
export function randomFrom(seed: number): () => number {
  let state = (seed * 7919) % 2_147_483_647
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

/** The entry that a number from 0 to 1 chooses. */
export const pick = <Entry>(list: readonly Entry[], chance: number): Entry | undefined =>
  list[Math.floor(chance * list.length)]
