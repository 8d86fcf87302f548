/*
 * Turns the checks of a password into a verdict and a list of rules that is worked out anew on
 * each drawing. The region is aria-live, so screen readers announce changes when they next pause.
 */
import { Check, Circle } from 'lucide-react'
import { classNames } from '@renderer/kit/controls/classNames'
import { isGoodPassword, passwordChecks } from './passwordChecks'
import './PasswordGuidance.css'

/** Says while somebody types what their password still needs. */
export function PasswordGuidance({ id, password }: { id: string; password: string }) {
  // Taken apart from the others because its rule appears only while it is broken; the other four
  // stay listed and change their mark.
  const { uncommon, ...checks } = passwordChecks(password)
  const isGood = isGoodPassword(password)
  return (
    <div className="password-guidance" id={id} aria-live="polite">
      <p>
        Password strength:{' '}
        <span className={classNames(isGood && 'password-rule--met')}>
          {isGood ? 'Meets requirements' : password ? 'Needs work' : 'Enter a password'}
        </span>
      </p>
      <ul>
        <Rule isMet={checks.length}>At least 8 characters</Rule>
        <Rule isMet={checks.letter}>At least one letter</Rule>
        <Rule isMet={checks.number}>At least one number</Rule>
        <Rule isMet={checks.symbol}>At least one symbol</Rule>
        {!uncommon && <Rule isMet={false}>Choose a less common password</Rule>}
      </ul>
    </div>
  )
}

/**
 * The icon changes along with the class, so a met rule can be told by its shape as well.
 */
const Rule = ({ isMet, children }: { isMet: boolean; children: string }) => (
  <li className={classNames('password-rule', isMet && 'password-rule--met')}>
    {isMet ? <Check /> : <Circle />}
    {children}
  </li>
)
