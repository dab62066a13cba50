import type { TranslationKey } from '../../core/i18n/resources';
import { showAlert } from '../../ui/ui';
import type { ProviderSyncTranslator } from './texts/createProviderSyncTranslator';

interface Question {
  title: TranslationKey;
  message: TranslationKey;
  /** Where nothing but the login of a provider is in question. */
  messageOfLogin?: TranslationKey;
  confirm: TranslationKey;
  isDestructive?: boolean;
}

const QUESTIONS = {
  create: {
    title: 'providerSync.create.title',
    message: 'providerSync.create.message',
    confirm: 'providerSync.action.createNewBackup',
  },
  useCloud: {
    title: 'providerSync.conflict.useRemoteTitle',
    message: 'providerSync.conflict.useRemoteMessage',
    messageOfLogin: 'providerSync.conflict.useRemoteLogin',
    confirm: 'providerSync.conflict.useRemoteConfirm',
  },
  /** Where nothing is in question. */
  restore: {
    title: 'providerSync.conflict.useRemoteTitle',
    message: 'providerSync.conflict.restoreMessage',
    confirm: 'providerSync.conflict.useRemoteConfirm',
  },
  join: {
    title: 'providerSync.conflict.useRemoteTitle',
    message: 'providerSync.conflict.joinMessage',
    confirm: 'providerSync.conflict.useRemoteConfirm',
  },
  useThisDevice: {
    title: 'providerSync.conflict.useLocalTitle',
    message: 'providerSync.conflict.useLocalMessage',
    messageOfLogin: 'providerSync.conflict.useLocalLogin',
    confirm: 'providerSync.conflict.useLocalConfirm',
    isDestructive: true,
  },
  reset: {
    title: 'providerSync.reset.title',
    message: 'providerSync.reset.message',
    confirm: 'providerSync.reset.confirm',
    isDestructive: true,
  },
  delete: {
    title: 'providerSync.delete.title',
    message: 'providerSync.delete.message',
    confirm: 'providerSync.action.deleteBackup',
    isDestructive: true,
  },
} satisfies Record<string, Question>;

export type ProviderSyncQuestion = keyof typeof QUESTIONS;

/** Asks before something is replaced or lost. */
export function confirmProviderSync(
  translate: ProviderSyncTranslator,
  question: ProviderSyncQuestion,
  onConfirm: () => void,
  provider?: string,
): void {
  const { title, message, messageOfLogin, confirm, isDestructive }: Question = QUESTIONS[question];
  showAlert(
    translate(title),
    provider && messageOfLogin ? translate(messageOfLogin, { provider }) : translate(message),
    [
      { text: translate('providerSync.action.cancel'), style: 'cancel' },
      {
        text: translate(confirm),
        style: isDestructive ? 'destructive' : 'default',
        onPress: onConfirm,
      },
    ],
    { cancelable: true },
  );
}
