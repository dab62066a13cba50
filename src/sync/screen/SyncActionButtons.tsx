import { confirmProviderSync } from './confirmProviderSync';
import { useProviderSyncControls } from './ProviderSyncControlsContext';
import { SyncButton } from './SyncButton';
import type { SyncAction } from './syncActions';
import { askedProvidersOf } from './texts/providerSyncIssueText';
import type { ProviderSyncScreenModel } from './useProviderSyncScreenModel';

interface SyncActionButtonsProps {
  actions: readonly SyncAction[];
  model: ProviderSyncScreenModel;
}

/** Those of the actions that make sense now. */
export function SyncActionButtons({ actions, model }: SyncActionButtonsProps) {
  const { controller, translate } = model;
  const { want } = useProviderSyncControls();
  const press = ({ operation, question, next }: SyncAction) => {
    const run = () => void controller.run(operation, () => next && want(next));
    if (question) confirmProviderSync(translate, question, run, askedProvidersOf(model.status));
    else run();
  };
  return actions
    .filter((action) => action.isShown(model))
    .map((action) => (
      <SyncButton
        key={action.id}
        icon={action.icon}
        id={action.id}
        label={translate(action.label)}
        onPress={() => press(action)}
        variant={action.variant}
      />
    ));
}
