import { isoTime, type DeploymentClock } from '../clock.ts'

interface Mail {
  to: string
  subject: string
  text: string
  /** The same with its formatting, for letters that people write. */
  html?: string
  /** The code that the text asks the reader to type, or null. */
  code: string | null
  sent_at: string
}

/** E-mails that a real deployment would send. They stay here, for people and tests to read. */
export interface Outbox {
  readonly mails: readonly Mail[]
  send(mail: Omit<Mail, 'sent_at'>): void
  /** The newest code sent to an address. */
  lastCode(to: string): string | null
}

export function createOutbox(clock: DeploymentClock): Outbox {
  const mails: Mail[] = []
  return {
    mails,
    send: (mail) => void mails.push({ ...mail, sent_at: isoTime(clock.now()) }),
    lastCode: (to) => mails.findLast((mail) => mail.to === to && mail.code)?.code ?? null,
  }
}
