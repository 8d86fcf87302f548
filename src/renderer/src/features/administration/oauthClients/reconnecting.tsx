import { useState } from 'react'
import { CheckBox } from '@renderer/kit/controls/CheckBox'
import { SettingsWarning } from '@renderer/kit/settings/SettingsWarning'
import { isConflict } from '@renderer/services/loomwell/transport'
import { wordDeploymentFailure } from '@renderer/services/saving/useDeploymentSaving'

export interface Reconnecting {
  text: string
  isAcknowledged: boolean
  acknowledge(isAcknowledged: boolean): void
  /** The deployment has asked for it, whatever the form knows. */
  isForced: boolean
  /** Sends a change, and notices when the deployment asks whether everybody may be cut off. */
  send<Answer>(write: () => Promise<Answer>): Promise<Answer>
  wordFailure(cause: unknown): string
  /** It is saved: the next change is another question. */
  end(): void
}

/** With another client everybody has to connect again, so a deployment takes it only from those who know. */
export function useReconnecting(text: string): Reconnecting {
  const [isAcknowledged, acknowledge] = useState(false)
  const [isForced, setIsForced] = useState(false)
  return {
    text,
    isAcknowledged,
    acknowledge,
    isForced,
    async send(write) {
      try {
        return await write()
      } catch (cause) {
        if (isConflict(cause)) setIsForced(true)
        throw cause
      }
    },
    wordFailure: (cause) =>
      isConflict(cause)
        ? `${text} Tick the box below and save again to confirm.`
        : wordDeploymentFailure(cause),
    end() {
      acknowledge(false)
      setIsForced(false)
    },
  }
}

interface ReconnectWarningProps {
  reconnecting: Reconnecting
  isSaving: boolean
}

export const ReconnectWarning = ({ reconnecting, isSaving }: ReconnectWarningProps) => (
  <SettingsWarning text={reconnecting.text}>
    <CheckBox
      checked={reconnecting.isAcknowledged}
      waiting={isSaving}
      onChange={reconnecting.acknowledge}
    >
      I understand all users must reconnect
    </CheckBox>
  </SettingsWarning>
)
