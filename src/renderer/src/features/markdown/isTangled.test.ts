import { expect, it } from 'vitest'
import { isTangled } from './isTangled'

const nested = (depth: number) =>
  Array.from({ length: depth }, (_, at) => `${'  '.repeat(at)}- item`).join('\n')

it.each([
  ['open brackets', '['.repeat(20_000)],
  ['links that never end', '[a]('.repeat(20_000)],
  ['emphasis over many lines', '**a\n_b\n'.repeat(5000)],
  ['quotes in quotes', `${'> '.repeat(60)}words`],
  ['lists in lists', nested(60)],
  ['a row with thousands of cells', `${'|a'.repeat(9000)}|\n${'|-'.repeat(9000)}|`],
  ['a hundred thousand cells', `|a|b|\n|-|-|\n${`${'|a'.repeat(100)}|\n`.repeat(1000)}`],
  ['HTML that opens again and again', '<div>\n\n'.repeat(20_000)],
])('is tangled: %s', (_, text) => expect(isTangled(text)).toBe(true))

const ROW = '| [Lamp](https://loomwell.example/lamp) | **4** | `x_1` | a_b |\n'

it.each([
  [
    'a long text',
    '## Plan\n\nSome *words* with a [link](a.md), [1] and `code`.\n\n'.repeat(12_000),
  ],
  ['paragraphs full of links', `${'[a](b.md) *c* '.repeat(40)}\n\n`.repeat(2000)],
  ['a text in one line', 'The lamp is on the table. '.repeat(10_000)],
  ['a long table', `| a | b | c | d |\n| - | :-: | - | - |\n${ROW.repeat(3000)}`],
  ['a long HTML table', `<table>\n${'<tr><td>a</td><td>*</td></tr>\n'.repeat(5000)}</table>`],
  ['a long list of links', '- [ ] [Lamp](https://loomwell.example/lamp)\n'.repeat(5000)],
  ['code', `\`\`\`\n${'a[0] = b[1] * c[2] | d\n'.repeat(5000)}\`\`\``],
  ['definitions', '[lamp_1]: https://loomwell.example/lamp\n'.repeat(2000)],
  [
    'rules',
    '- - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - -\n\n',
  ],
  ['a deep list', `${nested(12)}\n\nwords`],
])('is not tangled: %s', (_, text) => expect(isTangled(text)).toBe(false))
