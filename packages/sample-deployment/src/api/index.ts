import type { Routes } from '../http/routes.ts'
import type { World } from '../world.ts'
import { accessRoutes } from './access.ts'
import { agentRoutes } from './agents.ts'
import { aiRoutes } from './aiSettings.ts'
import { authRoutes } from './auth.ts'
import { builderRoutes } from './builder.ts'
import { calendarRoutes } from './calendar.ts'
import { chatRoutes, projectRoutes } from './chats.ts'
import { classificationRoutes } from './classification.ts'
import { deploymentRoutes } from './deployment.ts'
import { documentAccessRoutes } from './documentAccess.ts'
import { documentRoutes } from './documents.ts'
import { emailDraftRoutes } from './emailDrafts.ts'
import { fileRoutes } from './files.ts'
import { inboxRoutes } from './inbox.ts'
import { integrationRoutes } from './integrations.ts'
import { peopleRoutes } from './people.ts'
import { runRoutes } from './runs.ts'
import { scheduleRoutes } from './schedules.ts'
import { signInFlowRoutes } from './signInFlows.ts'
import { spaceRoutes } from './spaces.ts'
import { treeRoutes } from './tree.ts'
import { uploadRoutes } from './uploads.ts'
import { workflowRoutes } from './workflows.ts'
import { workspaceAppRoutes } from './workspaceApps.ts'

/** One file a family; a new one is named here and nowhere else. Earlier paths win over later ones. */
const families: ((routes: Routes, world: World) => void)[] = [
  deploymentRoutes,
  authRoutes,
  signInFlowRoutes,
  documentAccessRoutes,
  fileRoutes,
  documentRoutes,
  spaceRoutes,
  treeRoutes,
  classificationRoutes,
  uploadRoutes,
  emailDraftRoutes,
  chatRoutes,
  projectRoutes,
  runRoutes,
  agentRoutes,
  builderRoutes,
  inboxRoutes,
  scheduleRoutes,
  calendarRoutes,
  integrationRoutes,
  accessRoutes,
  peopleRoutes,
  aiRoutes,
  workspaceAppRoutes,
  workflowRoutes,
]

export function apiRoutes(routes: Routes, world: World) {
  for (const family of families) family(routes, world)
}
