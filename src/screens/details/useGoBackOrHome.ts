import { useHardwareBack, useNavigation } from '../../ui/ui';

/** The way back from a screen of details, which a link may have opened first. The back key takes it as well. */
export function useGoBackOrHome(): () => void {
  const navigation = useNavigation();
  const goBack = () => {
    if (navigation.canGoBack()) navigation.goBack();
    else navigation.navigate('Home');
  };
  useHardwareBack(() => {
    goBack();
    return true;
  });
  return goBack;
}
