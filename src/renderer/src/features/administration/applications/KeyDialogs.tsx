/*
 * Asks for the shared credentials of GitHub, image providers, the Telegram bot and Blueprints,
 * each through a SecretDialog. Every dialog supplies an onSave that sends the secret and puts the
 * answer into the matching resource, and an onDone that posts the notice and closes. Each onSave
 * runs inside orReadAgain, because some of them take two requests and may stop between them. The
 * secret itself is passed to onSave as an argument and is not kept in state here.
 */
import { RELEASE_SITE } from '@shared/releaseIdentity'
import { useState } from 'react'
import { TextField } from '@renderer/kit/controls/TextField'
import {
  announceBlueprintsChange,
  type BlueprintAdminStatus,
} from '@renderer/services/loomwell/blueprints/blueprintStatus'
import type {
  AppBlueprint,
  ToolProvider,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import type { TelegramBot } from '@renderer/services/loomwell/integrations/telegramBot'
import { showRecord } from '@renderer/services/saving/useListSaving'
import type { ResourceActions } from '@renderer/services/reading/useResource'
import { SecretDialog } from '../SecretDialog'
import { type Applications, showApp } from './applicationsOf'
import { bearerCredential } from './form/appForm'
import { wordBlueprintsFailure } from './rows/BlueprintsRow'

interface KeyDialogProps {
  applications: Applications
  onClose(): void
}

/** Says that a key is stored, and closes its dialog. */
const closeWith =
  ({ applications, onClose }: KeyDialogProps) =>
  (message: string) => {
    // The notice goes to the shared notices, so it stays visible after the dialog is gone.
    applications.notices.tell({ kind: 'success', message })
    onClose()
  }

/** Part of it may be done when the rest fails, so the list is read again. */
async function orReadAgain<Answer>(
  list: Pick<ResourceActions<unknown>, 'refresh'>,
  write: () => Promise<Answer>,
): Promise<Answer> {
  try {
    // The await is needed: a promise returned without it would reject outside this try, and the
    // list would not be read again.
    return await write()
  } catch (failure) {
    // Not awaited, so that the failure reaches the caller without waiting for the list.
    void list.refresh()
    throw failure
  }
}

interface GithubTokenDialogProps extends KeyDialogProps {
  onInstalled(app: AppBlueprint): void
}

/**
 * Installing takes two requests, first the application and then its key. The row is shown after
 * each of them, so a failure in the second leaves an installed application without a key in view.
 */
export function GithubTokenDialog({ onInstalled, ...props }: GithubTokenDialogProps) {
  const { apps, client } = props.applications
  const install = (token: string, signal: AbortSignal) =>
    orReadAgain(apps, async () => {
      onInstalled(await client.upsertAppBlueprint({ app_key: 'github' }))
      // Cancelled after the first request, this throws before the token is sent. The application
      // stays installed, and orReadAgain reads the list.
      signal.throwIfAborted()
      // The second answer takes the place of the first in the list, since showApp matches by id.
      showApp(apps, await client.setAppBlueprintKey('github', bearerCredential(token)))
    })
  return (
    <SecretDialog
      appLabel="GitHub"
      description="Installs a Deployment-wide GitHub integration with one shared personal access token. Loomwell stores it encrypted and sends it as an Authorization header."
      links={[
        {
          label: 'Create a GitHub token',
          href: 'https://github.com/settings/personal-access-tokens/new',
        },
        {
          label: 'GitHub token docs',
          href: 'https://docs.github.com/en/authentication/keeping-your-account-and-data-secure/managing-your-personal-access-tokens',
        },
      ]}
      fieldLabel="Personal access token"
      placeholder="github_pat_…"
      done="GitHub connected for the workspace."
      onSave={install}
      onDone={closeWith(props)}
      onClose={props.onClose}
    />
  )
}

/** Where people get a key, and the header that carries it. */
const IMAGE_KEYS = new Map([
  ['pexels', { page: 'https://www.pexels.com/api/new/', header_name: 'Authorization' }],
])

/**
 * Stores the key of one image provider, and installs the provider first where that has not been
 * done.
 */
export function ImageKeyDialog({
  provider,
  ...props
}: KeyDialogProps & { provider: ToolProvider }) {
  const { client, imageProviders } = props.applications
  const { app_key, label, configured } = provider
  // Splits the link from what is sent. For 'pexels' header is { header_name: 'Authorization' }; a
  // provider that is not in the map has no link, and an empty header adds nothing to the request.
  const { page, ...header } = IMAGE_KEYS.get(app_key) ?? {}
  const store = (api_key: string, signal: AbortSignal) =>
    orReadAgain(imageProviders, async () => {
      // Rotating a key skips this request, as the provider is there already.
      if (!provider.installed) await client.upsertAppBlueprint({ app_key })
      signal.throwIfAborted()
      // An answer that does not mention enabled counts as enabled.
      const { enabled = true } = await client.setAppBlueprintKey(app_key, { api_key, ...header })
      // The answer describes an application, but this list holds providers, so the new row is made
      // from the old one and what has changed.
      const stored = { ...provider, installed: true, configured: true, enabled }
      // Providers are matched by app_key here, not by id as applications are.
      showRecord(imageProviders, stored, (each) => each.app_key)
    })
  return (
    <SecretDialog
      appLabel={label}
      description={`Installs ${label} for the whole Deployment with one shared API key. Loomwell stores it encrypted and never exposes it to users.`}
      links={page ? [{ label: `Get a ${label} API key`, href: page }] : []}
      fieldLabel="API key"
      placeholder={
        configured ? 'Saved on server. Enter a new key to rotate it.' : 'Paste the shared API key'
      }
      done={
        provider.installed
          ? `Shared credential saved for ${label}.`
          : `${label} installed and ready.`
      }
      onSave={store}
      onDone={closeWith(props)}
      onClose={props.onClose}
    />
  )
}

export function TelegramTokenDialog({ bot, ...props }: KeyDialogProps & { bot: TelegramBot }) {
  // Renamed to stored because bot is already the record from the props; this one is the resource
  // that takes the answer.
  const { telegram, bot: stored } = props.applications
  // Kept as it was when the dialog opened. Saving replaces the bot with a configured one while the
  // dialog is still there, and the texts would otherwise change from setup to rotation just before
  // it closes.
  const [isRotated] = useState(bot.configured)
  const texts = isRotated
    ? {
        title: 'Rotate Telegram token',
        description:
          'Enter a new BotFather token to rotate the workspace bot. Loomwell stores it encrypted and never displays it again.',
        placeholder: 'Saved on server. Enter a new token to rotate it.',
        submitLabel: 'Rotate token',
      }
    : {
        description:
          'Sets up the Deployment-wide Telegram bot with one BotFather token. Loomwell stores it encrypted and never displays it again.',
        placeholder: 'Paste the BotFather token',
      }
  return (
    <SecretDialog
      {...texts}
      appLabel="Telegram"
      links={[{ label: 'Create a bot with BotFather', href: 'https://t.me/BotFather' }]}
      fieldLabel="Bot token"
      done="Telegram Bot setup saved."
      onSave={(token) =>
        orReadAgain(stored, async () => stored.replace(await telegram.configureTelegramBot(token)))
      }
      onDone={closeWith(props)}
      onClose={props.onClose}
    />
  )
}

/**
 * Joined without a separator, so RELEASE_SITE has to end with a slash.
 */
const USUAL_REPOSITORY = `${RELEASE_SITE}repo/blueprints`

interface BlueprintsKeyDialogProps extends KeyDialogProps {
  /**
   * Null until the status has been read; the dialog then offers to install, with the usual
   * repository.
   */
  status: BlueprintAdminStatus | null
}

export function BlueprintsKeyDialog({ status, ...props }: BlueprintsKeyDialogProps) {
  const { blueprints, blueprintsAdmin } = props.applications
  // Fixed at opening, since it chooses the request as well as the texts: a status that arrives
  // later must not turn an install into a replacement halfway.
  const [isReplaced] = useState(status?.installed === true)
  // A starting value: a status that changes later does not overwrite what has been typed.
  const [address, setAddress] = useState(status?.repositoryUrl ?? USUAL_REPOSITORY)
  // Unlike the two above this follows the status, and an unknown status does not allow a choice.
  const mayChoose = status?.allowLocalRepository === true

  const store = (key: string) =>
    orReadAgain(blueprints, async () => {
      const { install, replaceKey } = blueprintsAdmin
      // A read-only address is there to be seen and is not sent; undefined leaves the repository
      // to the other side.
      const repository = mayChoose ? address.trim() : undefined
      // Both functions are called detached from blueprintsAdmin, so they must work without this.
      blueprints.replace(await (isReplaced ? replaceKey : install)(key, repository))
      // Comes after the write and the new status, so a failed request announces nothing.
      announceBlueprintsChange()
    })
  const texts = isReplaced
    ? {
        title: 'Replace Blueprints Customer API key',
        description:
          'Replace the Deployment-wide Customer API key. The key is sent once and never displayed again.',
        placeholder: 'Enter a replacement Customer API key',
        submitLabel: 'Replace key',
        done: 'Blueprints Customer API key saved.',
      }
    : {
        title: 'Install Blueprints',
        description:
          'Install the Deployment-wide Blueprints Capability with a Customer API key. The key is sent once and never displayed again.',
        placeholder: 'Paste the Customer API key',
        submitLabel: 'Install',
        done: 'Blueprints installed.',
      }
  // An address of nothing but spaces counts as empty and makes the dialog incomplete.
  return (
    <SecretDialog
      {...texts}
      appLabel="Blueprints"
      fieldLabel="Customer API key"
      isComplete={address.trim() !== ''}
      failure={wordBlueprintsFailure}
      onSave={store}
      onDone={closeWith(props)}
      onClose={props.onClose}
    >
      <TextField
        label="Blueprint repository URL"
        type="url"
        autoComplete="off"
        readOnly={!mayChoose}
        hint={
          mayChoose
            ? 'Local development URL or the canonical repository.'
            : 'Production uses the canonical Loomwell repository.'
        }
        value={address}
        onChange={({ target }) => setAddress(target.value)}
      />
    </SecretDialog>
  )
}
