import { confirmProviderSync } from './confirmProviderSync';
import { useProviderSyncControls } from './ProviderSyncControlsContext';
import { SyncButton } from './SyncButton';
import type { SyncAction } from './syncActions';
import type { ProviderSyncScreenModel } from './useProviderSyncScreenModel';

interface SyncActionButtonsProps {
  actions: readonly SyncAction[];
  model: ProviderSyncScreenModel;
}

/** Those of the actions that make sense now. */
export function SyncActionButtons({ actions, model }: SyncActionButtonsProps) {
  const { controller, translate } = model;
  const { want } = useProviderSyncControls();
  const run = async ({ operation, next }: SyncAction) => {
    await controller.run(operation);
    if (next) want(next);
  };
  const press = (action: SyncAction) => {
    if (action.question) confirmProviderSync(translate, action.question, () => void run(action));
    else void run(action);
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
