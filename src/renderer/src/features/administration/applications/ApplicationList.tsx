/*
 * Draws the shared applications as one list of rows and opens the dialog that a row asks for. The
 * rows read four resources of the shared Applications object, so a dialog that writes its answer
 * there changes the row without a callback. One question at a time is held in state, and answering
 * or closing it sets it back to null. An installed application is remembered as well, so that
 * focus can move to its new row once no dialog is open.
 */
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { ListRest } from '@renderer/kit/settings/ListRest'
import type {
  AppBlueprint,
  ToolProvider,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import { formatLoomwellError, isNotOffered } from '@renderer/services/loomwell/transport'
import { type Applications, showApp } from './applicationsOf'
import {
  BlueprintsKeyDialog,
  GithubTokenDialog,
  ImageKeyDialog,
  TelegramTokenDialog,
} from './KeyDialogs'
import { RemoveBotDialog } from './RemoveBotDialog'
import { findRowButton } from './rows/appRows'
import { BlueprintsRow } from './rows/BlueprintsRow'
import { CatalogueRows } from './rows/CatalogueRows'
import { ImageProviderRow } from './rows/ImageProviderRow'
import { SetupRows } from './rows/SetupRows'
import { TelegramBotRow } from './rows/TelegramBotRow'
import { ToolServerRow } from './rows/ToolServerRow'

/** These have rows and sections of their own. */
const OTHER_KINDS = new Set(['search', 'images', 'blueprints'])
/**
 * An application without a kind counts as a tool server, because '' is not among the other kinds.
 */
const isToolServer = ({ app_key, kind }: AppBlueprint) =>
  app_key !== 'blueprints' && !OTHER_KINDS.has(kind ?? '')

/**
 * A string names a fixed dialog; a provider object stands for the image key dialog and says which
 * provider it is for.
 */
type Question = 'blueprints' | 'github' | 'telegram' | 'remove-bot' | ToolProvider

interface ApplicationListProps {
  applications: Applications
  /** With another one everything is read again. */
  round: number
  onEdit(app: AppBlueprint): void
  onRetry(): void
}

export function ApplicationList(props: ApplicationListProps) {
  const { applications, round, onEdit, onRetry } = props
  const { notices } = applications
  const apps = useStore(applications.apps.store)
  const images = useStore(applications.imageProviders.store)
  const bot = useStore(applications.bot.store)
  const blueprints = useStore(applications.blueprints.store)
  const [question, setQuestion] = useState<Question | null>(null)
  const [installed, setInstalled] = useState<AppBlueprint | null>(null)
  const list = useRef<HTMLUListElement>(null)
  // The next step is in the row that has taken the place of the pressed one.
  useEffect(() => {
    // While a dialog is open nothing happens here. The GitHub dialog reports its application
    // before it closes, so the effect runs again when question becomes null, and focus moves then.
    // An install straight from the catalogue has no question and moves it at once.
    if (installed && !question) recoverFocus(findRowButton(installed), list.current)
  }, [installed, question])

  // Remembering the application drives the focus effect; showApp puts it into the shared list,
  // which makes its row appear.
  function showInstalled(app: AppBlueprint) {
    setInstalled(app)
    showApp(applications.apps, app)
  }

  // Returns a handler, so that rows can be given ask('github') directly. An earlier notice is
  // cleared before the dialog opens.
  const ask = (next: Question) => () => {
    notices.tell(null)
    setQuestion(next)
  }
  // All rows come at once, so that none moves.
  const isLoading = apps.loading || images.loading || bot.loading
  // One error is shown, the first in this order. A part that the deployment does not offer is no
  // error and just has no rows. Blueprints counts here, although the rows do not wait for it.
  const error = [apps, images, bot, blueprints].find(
    (each) => each.error && !isNotOffered(each.error),
  )

  // An older deployment may share no applications, but have all the rest.
  const isAnswered = apps.data !== null || isNotOffered(apps.error)

  return (
    <>
      {isAnswered && !isLoading && (
        <ul ref={list} className="managed-app-cards" aria-label="Workspace Apps">
          <BlueprintsRow applications={applications} onRequestKey={ask('blueprints')} />
          <SetupRows round={round} />
          {apps.data && (
            <CatalogueRows
              applications={applications}
              apps={apps.data}
              onRequestGithubToken={ask('github')}
              onInstalled={showInstalled}
            />
          )}
          {bot.data && (
            <TelegramBotRow
              bot={bot.data}
              onRequestToken={ask('telegram')}
              onRemove={ask('remove-bot')}
            />
          )}
          {apps.data?.filter(isToolServer).map((app) => (
            <ToolServerRow
              key={app.id}
              applications={applications}
              app={app}
              round={round}
              onEdit={() => onEdit(app)}
            />
          ))}
          {images.data?.map((provider) => (
            <ImageProviderRow
              key={provider.app_key}
              applications={applications}
              provider={provider}
              onRequestKey={ask(provider)}
            />
          ))}
        </ul>
      )}
      <ListRest
        isLoading={isLoading}
        isAnswered={isAnswered}
        hasItems={isAnswered && !isLoading}
        error={error?.error ? formatLoomwellError(error.error) : null}
        texts={{ loading: 'Loading Workspace Apps…', empty: '' }}
        onRetry={onRetry}
      />
      {question && (
        <Dialog
          applications={applications}
          question={question}
          onInstalled={showInstalled}
          onClose={() => setQuestion(null)}
        />
      )}
    </>
  )
}

interface DialogProps {
  applications: Applications
  question: Question
  onInstalled(app: AppBlueprint): void
  onClose(): void
}

/**
 * Reads bot and blueprints from their stores at each render, so an open dialog gets the newest
 * state. onInstalled is taken out of the rest because the GitHub dialog alone needs it.
 */
function Dialog({ question, onInstalled, ...props }: DialogProps) {
  const bot = useStore(props.applications.bot.store).data
  const blueprints = useStore(props.applications.blueprints.store).data
  switch (question) {
    case 'github':
      return <GithubTokenDialog {...props} onInstalled={onInstalled} />
    case 'blueprints':
      return <BlueprintsKeyDialog {...props} status={blueprints} />
    case 'telegram':
      // Without a bot record there is nothing to set up, so nothing is drawn.
      return bot && <TelegramTokenDialog {...props} bot={bot} />
    case 'remove-bot':
      return <RemoveBotDialog {...props} />
    // The strings are used up above, which leaves a ToolProvider.
    default:
      return <ImageKeyDialog {...props} provider={question} />
  }
}
