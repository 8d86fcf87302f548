export { NewWebhookKey } from './webhooks/NewWebhookKey'
