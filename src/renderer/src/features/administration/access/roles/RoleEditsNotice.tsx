import { Button } from '@renderer/kit/controls/Button'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import { AccessError } from '../AccessError'
import type { RoleReview } from './useRoleReview'

interface RoleEditsNoticeProps extends RoleReview {
  /** Says in a dialog what has to be done; the page has more room. */
  text?: string
}

/** Says that access has changed since somebody began to edit, and what went wrong. */
export const RoleEditsNotice = (props: RoleEditsNoticeProps) => (
  <>
    {props.error && <AccessError error={props.error} onRefresh={props.clearError} />}
    {props.isStale && (
      <SettingsWarning
        text={
          props.text ??
          `Pending edits were entered at revision ${props.baseRevision}. Current access is revision ${props.revision}. Review is blocked until you explicitly check the edits against current access.`
        }
      >
        <Button loading={props.isBusy} onClick={props.recheck}>
          Re-review current access
        </Button>
        <Button waiting={props.isBusy} onClick={props.discard}>
          Discard pending edits
        </Button>
      </SettingsWarning>
    )}
  </>
)
