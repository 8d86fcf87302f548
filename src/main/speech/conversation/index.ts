export {
  createConversationSpeech,
  isSpeechId,
  type ConversationNews,
  type ConversationSpeech,
  type ConversationTarget,
} from './conversationSpeech'
