import { useMemo } from 'react'
import { useStore } from 'zustand'
import { NotificationSentCardDeck, type StoredMessage } from '@renderer/features/transcript'
import { focusComposer } from '../composer/composerField'
import { useMessageScope } from '../messageActions/messageScope'
import { activeConversationId } from '../threads/selectors'
import { useChats } from '../useChats'
import { AnswerSources } from './AnswerSources'
import { ConnectorRequests } from './ConnectorRequests'
import { EmailDraftNotice, emailDraftSubject } from './EmailDraftNotice'
import { GeneratedPdfCard, isPdfDraft } from './GeneratedPdfCard'
import { ImageResultStrip } from './ImageResultStrip'
import { ScheduleChangeCard } from './ScheduleCards'
import { VersionRestoreCard } from './VersionRestoreCard'

/** What an answer brings along besides its text and the files that it changed. */
export function MessageOutputs({ message }: { message: StoredMessage }) {
  const { documents, isSideChat } = useMessageScope()
  const {
    generatedDocuments,
    liveActivities,
    notificationSents = [],
    documentVersionRestoreRequests = [],
    connectorConnectionRequests,
    scheduleChanges = [],
    sources = [],
    imageResults,
  } = message
  const subject = useMemo(() => emailDraftSubject(liveActivities), [liveActivities])
  return (
    <>
      {!isSideChat && generatedDocuments && <PdfDrafts documents={generatedDocuments} />}
      {!isSideChat && subject !== null && <PreparedEmail subject={subject} />}
      {notificationSents.length > 0 && <SentNotifications notifications={notificationSents} />}
      {documentVersionRestoreRequests.map((request) => (
        <VersionRestoreCard
          key={request.requestId}
          request={request}
          onRestore={documents.restoreVersion}
        />
      ))}
      {!isSideChat && connectorConnectionRequests && (
        <AskedConnectors requests={connectorConnectionRequests} />
      )}
      {scheduleChanges.map((change) => (
        <ScheduleChangeCard key={change.scheduleId} change={change} />
      ))}
      <AnswerSources sources={sources} onOpen={documents.openSource} />
      {imageResults && <FoundImages results={imageResults} />}
    </>
  )
}

type Of<Name extends keyof StoredMessage> = NonNullable<StoredMessage[Name]>

function PdfDrafts({ documents }: { documents: Of<'generatedDocuments'> }) {
  const chat = useChats()
  return documents
    .filter(isPdfDraft)
    .map((draft) => (
      <GeneratedPdfCard
        key={draft.id}
        draft={draft}
        onFinalize={chat.finalizeGeneratedPdfDraft}
        onRegenerate={draft.scopeType === 'chat' ? chat.regenerateGeneratedPdfDraft : undefined}
        onDownload={chat.downloadGeneratedPdfDraft}
      />
    ))
}

function PreparedEmail({ subject }: { subject: string }) {
  const conversationId = useStore(useChats().store, activeConversationId)
  return conversationId && <EmailDraftNotice subject={subject} conversationId={conversationId} />
}

function SentNotifications({ notifications }: { notifications: Of<'notificationSents'> }) {
  const { actions, documents } = useMessageScope()
  return (
    <NotificationSentCardDeck
      notifications={notifications}
      statuses={useStore(actions.store, (state) => state.notifications)}
      onWikiLinkClick={documents.markdown.onWikiLinkClick}
    />
  )
}

function AskedConnectors({ requests }: { requests: Of<'connectorConnectionRequests'> }) {
  const chat = useChats()
  return (
    <ConnectorRequests
      requests={requests}
      onContinue={(text) => {
        focusComposer()
        return chat.submitChat({ text })
      }}
    />
  )
}

function FoundImages({ results }: { results: Of<'imageResults'> }) {
  const { actions } = useMessageScope()
  return (
    <ImageResultStrip
      results={results}
      attachingIds={useStore(actions.store, (state) => state.attachingImages)}
      onAttach={(image) => void actions.attachImage(image)}
    />
  )
}
