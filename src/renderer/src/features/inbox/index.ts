export {
  InboxUnreadProvider,
  useInboxUnread,
  useInboxUnreadController,
} from './unread/useInboxUnread'
