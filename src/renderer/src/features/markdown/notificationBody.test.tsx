import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { renderNotificationBody } from './notificationBody'

const draw = (body: string | null) =>
  renderToStaticMarkup(renderNotificationBody(body, () => {})).replace(
    / (type|class|title)="[^"]*"/g,
    '',
  )

test.each([
  [null, ''],
  ['---\n| --- | :-: |\n===\n * * * \n\n', ''],
  [
    '# Plan\r\n> > It **holds** -- *so far*',
    '<strong>Plan</strong> It <strong>holds</strong> — <em>so far</em>',
  ],
  ['> # Quoted\n* one\n- two', '# Quoted - one - two'],
  ['```sh\n  run --all **x**  \n\n~~~\nafter', 'run --all **x** after'],
  ['`a -- b` and a -- b', '<code>a -- b</code> and a — b'],
  ['[the **plan**](https://a.b/c_(d)) ends', '<span>the <strong>plan</strong></span> ends'],
  ['[[a/b.md|Plan]] [[~/b.md]] [[|x]]', '<button>Plan</button> Personal/b.md '],
  ['**open', '**open'],
  ['x'.repeat(3000), 'x'.repeat(2000)],
])('shows the notification %j on one line', (body, html) => expect(draw(body)).toBe(html))

test('a wiki link needs somebody who opens it', () =>
  expect(renderToStaticMarkup(renderNotificationBody('[[a.md]]'))).toBe('a.md'))
