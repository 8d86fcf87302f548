import { latest } from '@shared/async/latest'
import { createStore } from 'zustand/vanilla'
import { UNFILED } from './chatThread'
import { createChatClient, type ChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { byProjectName, type ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { readInBackground } from '@renderer/services/reading/readUntilAnswered'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import type {
  ChatProjectController,
  ChatProjectSnapshot,
  ChatProjectState,
} from './chatSessionTypes'

const EMPTY: ChatProjectSnapshot = {
  chatProjects: [],
  areChatProjectsKnown: false,
  activeChatProjectTarget: null,
}

/** Puts the project into the list in place of its older record. */
const upsertProject = (projects: readonly ChatProject[], project: ChatProject): ChatProject[] =>
  [...projects.filter(({ id }) => id !== project.id), project].sort(byProjectName)

interface ChatProjectPorts extends Pick<WorkspacePorts, 'connection' | 'status' | 'navigate'> {
  resetDocumentReader(): void
}

export function createChatProjectController({
  connection,
  status,
  navigate,
  resetDocumentReader,
}: ChatProjectPorts): ChatProjectController {
  const store = createStore<ChatProjectState>(() => ({
    ...EMPTY,
    isLoadingChatProjects: false,
    projectCreationRequestId: 0,
  }))
  const refreshing = latest()
  /** Takes back the last failure that was shown for this list. */
  let forgetFailure = () => {}

  /** Changes something on the deployment while people wait; a failure goes to whoever asked. */
  async function change<T>(purpose: string, run: (client: ChatClient) => Promise<T>): Promise<T> {
    const current = connection()
    if (!current) throw new Error(`Log in before ${purpose}.`)
    status.clearError()
    return status.whileBusy(async () => {
      const answer = await run(createChatClient(current.transport))
      current.session.signal.throwIfAborted()
      return answer
    })
  }

  const put = (project: ChatProject) =>
    store.setState(({ chatProjects }) => ({ chatProjects: upsertProject(chatProjects, project) }))

  /** A project that is gone takes no new chats. */
  const showProjects = (chatProjects: readonly ChatProject[]) =>
    store.setState(({ chatProjects: before, activeChatProjectTarget: target }) => {
      const isTarget = ({ id }: ChatProject) => id === target
      const isGone = before.some(isTarget) && !chatProjects.some(isTarget)
      return { chatProjects, activeChatProjectTarget: isGone ? UNFILED : target }
    })

  const selectChatProjectTarget: ChatProjectController['selectChatProjectTarget'] = (target) =>
    store.setState({ activeChatProjectTarget: target })

  return {
    store,
    selectChatProjectTarget,

    async refreshChatProjects() {
      const current = connection()
      if (!current) return
      const client = createChatClient(current.transport)
      const signal = refreshing(current.session.signal)
      store.setState({ isLoadingChatProjects: true })
      async function read() {
        try {
          const projects = await client.listChatProjects()
          signal.throwIfAborted()
          forgetFailure()
          showProjects(projects.sort(byProjectName))
          store.setState({ areChatProjectsKnown: true })
        } catch (failure) {
          if (!signal.aborted) forgetFailure = status.showError(formatLoomwellError(failure))
          throw failure
        } finally {
          if (!signal.aborted) store.setState({ isLoadingChatProjects: false })
        }
      }
      await readInBackground(read, signal, current.clock)
    },

    startProjectCreation() {
      resetDocumentReader()
      store.setState(({ projectCreationRequestId: id }) => ({ projectCreationRequestId: id + 1 }))
      navigate('/')
    },

    async createProject(name) {
      const project = await change('creating a project', (client) => client.createChatProject(name))
      put(project)
      selectChatProjectTarget(project.id)
      resetDocumentReader()
    },

    async renameProject(projectId, name) {
      put(
        await change('renaming a project', (client) =>
          client.updateChatProject(projectId, { name }),
        ),
      )
    },

    async updateProjectInstructions(projectId, instructions) {
      put(
        await change("editing a project's instructions", (client) =>
          client.updateChatProject(projectId, { instructions }),
        ),
      )
    },

    async deleteChatProject(projectId) {
      await change('deleting a project', (client) => client.deleteChatProject(projectId))
      showProjects(store.getState().chatProjects.filter(({ id }) => id !== projectId))
    },

    snapshotChatProjects() {
      const { chatProjects, areChatProjectsKnown, activeChatProjectTarget } = store.getState()
      return { chatProjects, areChatProjectsKnown, activeChatProjectTarget }
    },
    restoreChatProjects(snapshot) {
      refreshing.abort()
      store.setState({ ...(snapshot ?? EMPTY), isLoadingChatProjects: false })
    },
  }
}
