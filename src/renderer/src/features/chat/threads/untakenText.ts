import { latestQuestion, type Transcript } from '@renderer/features/transcript'

/** What was sent, and the deployment has not taken yet. */
export const untakenText = (messages: Transcript): string =>
  messages
    .flatMap((message) => (message.kind === 'sent' && !message.isAccepted ? message.text : []))
    .join('\n\n')

/**
 * Whether a draft from before a restart is the latest question of its conversation: the program ended
 * before it heard that the deployment has it.
 */
export const wasTaken = (draft: string, messages: Transcript): boolean =>
  draft.trim() !== '' && latestQuestion(messages)?.text.trim() === draft.trim()
