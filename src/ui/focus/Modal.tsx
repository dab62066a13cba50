import { type ReactNode, useEffectEvent, useInsertionEffect, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { View as PlainView, StyleSheet } from 'react-native';
import { FocusRoot } from './FocusNode';
import { FocusRootContext, focusEngine } from './remote';

export interface ModalProps {
  visible?: boolean;
  transparent?: boolean;
  animationType?: 'none' | 'fade';
  /** The back key, after the handlers inside have let it pass. */
  onRequestClose?(): void;
  onShow?(): void;
  supportedOrientations?: readonly string[];
  statusBarTranslucent?: boolean;
  children?: ReactNode;
}

/** A layer over everything: it alone takes focus and keys until it closes, then focus returns where it was. */
export function Modal({ visible = true, ...props }: ModalProps) {
  useLayoutEffect(() => {
    if (!visible) focusEngine.returnFocus();
  }, [visible]);
  return visible ? <OpenModal {...props} /> : null;
}

function OpenModal({ transparent, animationType, onRequestClose, onShow, children }: ModalProps) {
  const [root] = useState(() => new FocusRoot('modal'));
  const requestClose = useEffectEvent(() => onRequestClose?.());
  const tellShown = useEffectEvent(() => onShow?.());
  // Before the layout phase, in which a dialog that this one replaces would give focus back to what lies below.
  useInsertionEffect(() => {
    root.onBack = () => requestClose();
    focusEngine.openModal(root);
    return () => focusEngine.closeModal(root);
  }, [root]);
  useLayoutEffect(() => tellShown(), []);
  return createPortal(
    <FocusRootContext value={root}>
      <PlainView
        aria-modal
        role="dialog"
        style={[styles.cover, !transparent && styles.opaque, animationType === 'fade' && styles.fade]}
      >
        {children}
      </PlainView>
    </FocusRootContext>,
    document.body,
  );
}

const styles = StyleSheet.create({
  cover: { position: 'fixed' as 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: 1000 },
  opaque: { backgroundColor: '#000000' },
  fade: {
    animationDuration: '160ms',
    animationKeyframes: { '0%': { opacity: 0 }, '100%': { opacity: 1 } },
  } as object,
});
