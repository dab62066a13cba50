/*
 * Gives a component its translator, and keeps the same function until the language function or the
 * cloud name changes.
 */
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { createProviderSyncTranslator, type ProviderSyncTranslator } from './createProviderSyncTranslator';

export function useProviderSyncTranslator(cloudName: string): ProviderSyncTranslator {
  const { t } = useTranslation();
  return useMemo(() => createProviderSyncTranslator(t, cloudName), [t, cloudName]);
}
