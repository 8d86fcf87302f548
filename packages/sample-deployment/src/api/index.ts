import type { Routes } from '../http/routes.ts'
import type { World } from '../world.ts'
import { accessRoutes } from './access/index.ts'
import { modelRoutes } from './administration/aiModels.ts'
import { aiProviderRoutes } from './administration/aiProviders.ts'
import { brandingRoutes } from './administration/branding.ts'
import { connectionLogRoutes } from './administration/connectionLog.ts'
import { emailSetupRoutes } from './administration/emailSetup.ts'
import { errorReportingRoutes } from './administration/errorReporting.ts'
import { inviteRoutes } from './administration/invites.ts'
import { registrationPolicyRoutes } from './administration/registration.ts'
import { signInClientRoutes } from './administration/signInClients.ts'
import { telegramBotRoutes } from './administration/telegramBot.ts'
import { tokenUsageRoutes } from './administration/tokenUsage.ts'
import { usageReportRoutes } from './administration/usageReports.ts'
import { userRoutes } from './administration/users.ts'
import { workspaceAppRoutes } from './administration/workspaceApps.ts'
import { builderRoutes } from './agents/builder.ts'
import { agentRoutes } from './agents/catalogue.ts'
import { agentChoiceRoutes } from './agents/choices.ts'
import { agentDraftRoutes } from './agents/drafts.ts'
import { runCommandRoutes } from './agents/runCommands.ts'
import { runRoutes } from './agents/runs.ts'
import { passwordRoutes } from './auth/passwords.ts'
import { providerSignInRoutes } from './auth/providerSignIn.ts'
import { registrationRoutes } from './auth/registration.ts'
import { sessionRoutes } from './auth/sessions.ts'
import { autoReviewRuleRoutes } from './autoReviewRules.ts'
import { blueprintAppRoutes } from './blueprints/app.ts'
import { blueprintPackageRoutes } from './blueprints/packages.ts'
import { calendarRoutes } from './calendar.ts'
import { approvalRoutes } from './chat/approvals.ts'
import { conversationRoutes } from './chat/conversations.ts'
import { emailDraftRoutes } from './chat/emailDrafts.ts'
import { pdfDraftRoutes } from './chat/pdfDrafts.ts'
import { projectRoutes } from './chat/projects.ts'
import { turnRoutes } from './chat/turns.ts'
import { uploadRoutes } from './chat/uploads.ts'
import { versionRoutes } from './chat/versions.ts'
import { accountRoutes } from './connections/accounts.ts'
import { appRoutes } from './connections/apps.ts'
import { catalogueAppRoutes } from './connections/catalogueApps.ts'
import { googleFileRoutes } from './connections/googleFiles.ts'
import { telegramRoutes } from './connections/telegram.ts'
import { toolServerRoutes } from './connections/toolServers.ts'
import { toolServerSignInRoutes } from './connections/toolServerSignIn.ts'
import { deploymentRoutes } from './deployment.ts'
import { directoryRoutes } from './directory.ts'
import { inboxRoutes } from './inbox.ts'
import { classificationRoutes } from './knowledge/classification.ts'
import { documentAccessRoutes } from './knowledge/documentAccess.ts'
import { documentRoutes } from './knowledge/documents.ts'
import { fileDropRoutes } from './knowledge/fileDrops.ts'
import { fileRoutes } from './knowledge/files.ts'
import { historyRoutes } from './knowledge/history.ts'
import { pathRoutes } from './knowledge/paths.ts'
import { pinRoutes } from './knowledge/pins.ts'
import { spaceMemberRoutes } from './knowledge/spaceMembers.ts'
import { spaceRoutes } from './knowledge/spaces.ts'
import { treeRoutes } from './knowledge/tree.ts'
import { localBridgeRoutes } from './localBridge.ts'
import { localOperationRoutes } from './localOperations.ts'
import { recordingSummaryRoutes } from './recordingSummaries.ts'
import { scheduleRoutes } from './schedules.ts'
import { workflowBuilderRoutes } from './workflowBuilder.ts'
import { workflowInputRoutes } from './workflowRuns/inputs.ts'
import { workflowResultRoutes } from './workflowRuns/results.ts'
import { workflowReviewRoutes } from './workflowRuns/reviews.ts'
import { workflowRunRoutes } from './workflowRuns/runs.ts'
import { workflowRoutes } from './workflows.ts'
import { workflowSourceRoutes } from './workflowSources.ts'
import { workflowToolRoutes } from './workflowTools.ts'
import { workflowWebhookRoutes } from './workflowWebhooks.ts'

/** One file a family; a new one is named here and nowhere else. Earlier paths win over later ones. */
const families: ((routes: Routes, world: World) => void)[] = [
  deploymentRoutes,
  sessionRoutes,
  registrationRoutes,
  passwordRoutes,
  providerSignInRoutes,
  documentAccessRoutes,
  fileRoutes,
  historyRoutes,
  documentRoutes,
  fileDropRoutes,
  pinRoutes,
  spaceRoutes,
  spaceMemberRoutes,
  treeRoutes,
  pathRoutes,
  classificationRoutes,
  uploadRoutes,
  emailDraftRoutes,
  conversationRoutes,
  approvalRoutes,
  turnRoutes,
  pdfDraftRoutes,
  versionRoutes,
  projectRoutes,
  runRoutes,
  runCommandRoutes,
  agentDraftRoutes,
  agentRoutes,
  agentChoiceRoutes,
  builderRoutes,
  inboxRoutes,
  scheduleRoutes,
  calendarRoutes,
  accountRoutes,
  telegramRoutes,
  googleFileRoutes,
  catalogueAppRoutes,
  toolServerRoutes,
  toolServerSignInRoutes,
  appRoutes,
  accessRoutes,
  userRoutes,
  directoryRoutes,
  inviteRoutes,
  emailSetupRoutes,
  aiProviderRoutes,
  modelRoutes,
  tokenUsageRoutes,
  usageReportRoutes,
  blueprintAppRoutes,
  workspaceAppRoutes,
  telegramBotRoutes,
  signInClientRoutes,
  brandingRoutes,
  registrationPolicyRoutes,
  errorReportingRoutes,
  connectionLogRoutes,
  workflowRoutes,
  workflowSourceRoutes,
  workflowBuilderRoutes,
  workflowToolRoutes,
  workflowWebhookRoutes,
  blueprintPackageRoutes,
  workflowRunRoutes,
  workflowReviewRoutes,
  workflowResultRoutes,
  workflowInputRoutes,
  localBridgeRoutes,
  localOperationRoutes,
  autoReviewRuleRoutes,
  recordingSummaryRoutes,
]

export function apiRoutes(routes: Routes, world: World) {
  for (const family of families) family(routes, world)
}
