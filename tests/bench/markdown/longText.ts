export const SENTENCE =
  'The date holds if the **EU plug** passes its safety test. Ines has the [certificate](https://a.example/x), Tomás settles the `reseller` prices and Maria takes the photos [cite:a1b2c3d4e5]. '

const section = (number: number) => `## Step ${number}

${SENTENCE}${SENTENCE}

- ${SENTENCE}
- ${SENTENCE}
  - the *inner* one [1]
- see [[workspace/Plan.md|the plan]]

1. ${SENTENCE}
2. ${SENTENCE}

| Who | What |
|---|---|
| Ines | certificate |
| Tomás | prices |

\`\`\`ts
const x = compute(a, b)
\`\`\`

> ${SENTENCE}

`

const untilLong = (kilobytes: number, part: (number: number) => string): string => {
  let text = ''
  for (let number = 1; text.length < kilobytes * 1024; number++) text += part(number)
  return text
}

/** A text with everything that documents and answers hold. */
export const textOf = (kilobytes: number): string => untilLong(kilobytes, section)

/** The minutes of many meetings, whose links are defined at the end. */
export const minutesOf = (kilobytes: number): string =>
  untilLong(
    kilobytes,
    (number) => `## Meeting ${number}

- Ines
  - has the [certificate]
- Tomás
  - settles the *prices*
- Maria
  - takes the [photos][plan]

> The date holds.

`,
  ) + '[certificate]: https://a.example/x\n[plan]: https://a.example/plan\n'
