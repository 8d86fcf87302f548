/*
 * Shows the way out of a confirmation whose result is unknown, in two steps driven by the shared
 * access changes state. Without an outcome it offers to check the earlier change or to discard it,
 * both through resolve. Once an outcome is there, it tells the result and leaves only Continue,
 * which calls acknowledge.
 */
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import type { SettledChange } from '@renderer/services/loomwell/access/confirmations'
import { useAccessChanges, useAccessChangesState } from '../accessChangesContext'
import './AccessRecoveryPanel.css'

/**
 * The Record type asks for a text for every kind of settled change, so a kind that is added there
 * does not compile until it has its sentence here.
 */
const OUTCOMES: Readonly<Record<SettledChange['kind'], string>> = {
  committed: 'The saved receipt confirms the previous change committed.',
  'applied-restricted': 'Applied; receipt details unavailable with current access.',
  'not-committed': 'The previous proposal was durably discarded and did not commit.',
  superseded:
    'The access state changed. Reopen the proposal after reviewing the current access state.',
}

/** Stands in the place of whatever changes access, until everybody knows what became of the change before. */
export function AccessRecoveryPanel() {
  const { acknowledge, resolve } = useAccessChanges()
  const { checkError, isChecking, outcome } = useAccessChangesState((state) => state)
  // The outcome wins over checkError: the error is shown only in the branch without an outcome,
  // next to the buttons that can try again.
  return (
    <section className="access-recovery" aria-label="Confirmation recovery">
      {outcome ? (
        <>
          <h2>Confirmation checked</h2>
          <p role="status">{OUTCOMES[outcome]}</p>
          <footer>
            <Button variant="primary" autoFocus onClick={acknowledge}>
              Continue
            </Button>
          </footer>
        </>
      ) : (
        <>
          <h2>Unresolved confirmation</h2>
          <p>
            A previous confirmation needs to be checked before another access change can be prepared
            in this account and Deployment.
          </p>
          {checkError && <FormMessage role="alert">{checkError}</FormMessage>}
          <footer>
            <Button variant="primary" loading={isChecking} onClick={() => void resolve('check')}>
              Check status
            </Button>
            <Button
              variant="dangerOutline"
              waiting={isChecking}
              onClick={() => void resolve('discard')}
            >
              Discard unresolved proposal
            </Button>
          </footer>
        </>
      )}
    </section>
  )
}
