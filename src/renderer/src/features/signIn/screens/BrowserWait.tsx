import { Button } from '@renderer/kit/controls/Button'

/** While somebody signs in to a provider in their own browser: where to go on, and the way back. */
export const BrowserWait = ({ onCancel }: { onCancel(): void }) => (
  <p className="auth-alternative" role="status">
    Continue in your browser.{' '}
    <Button variant="link" onClick={onCancel}>
      Cancel
    </Button>
  </p>
)
