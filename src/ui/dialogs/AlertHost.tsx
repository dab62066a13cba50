/*
 * Draws the open alerts in a React root of its own, each in a modal, in the order of the list that
 * showAlert keeps. A button, the scrim or the back key leads to closeAlert, which replaces that
 * list, and the subscription draws what is left. Once the list is empty, the focus engine is told
 * to give focus back.
 */
import { useLayoutEffect, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import { StyleSheet, Text, View } from 'react-native';
import { focusOutline } from '../focus/focusOutline';
import { Modal } from '../focus/Modal';
import { Pressable } from '../focus/Pressable';
import { focusEngine } from '../focus/remote';
import { TVFocusGuideView } from '../focus/TVFocusGuideView';
import { layerColors } from '../layerColors';
import {
  type AlertButton,
  backOutOfAlert,
  closeAlert,
  type OpenAlert,
  onAlertsChange,
  openAlerts,
} from './showAlert';

let isStarted = false;

/** Alerts can be asked for before the app has drawn anything, so they have a root of their own. */
export function startAlertHost(): void {
  // showAlert calls this for every alert. A second root would draw each of them twice.
  if (isStarted) return;
  isStarted = true;
  createRoot(document.body.appendChild(document.createElement('div'))).render(<AlertHost />);
}

function AlertHost() {
  // The list is replaced on a change and is the same array in between, as this hook needs: a new
  // array from each call would make it render again and again. An alert added before the root
  // existed is in the first snapshot.
  const alerts = useSyncExternalStore(onAlertsChange, openAlerts);
  useLayoutEffect(() => {
    // Has no effect unless a modal was closed since the last call, so the run after a first
    // drawing with no alerts changes nothing. While another alert is open, focus belongs to that
    // one and this is left out.
    if (!alerts.length) focusEngine.returnFocus();
  }, [alerts]);
  return alerts.map((alert) => <Alert key={alert.id} alert={alert} />);
}

/**
 * Every way out ends in closeAlert, which ignores an alert that is no longer in the list, so a
 * second press reports nothing more.
 */
function Alert({ alert }: { alert: OpenAlert }) {
  const { title, message, buttons, options } = alert;
  // Reached by a press beside the card, because the stage above the scrim is `box-none` and lets
  // it through. If the alert is not cancelable nothing happens here, whereas the back key may
  // still press a button.
  const dismiss = () => {
    if (options.cancelable) closeAlert(alert, options.onDismiss);
  };
  return (
    <Modal transparent animationType="fade" onRequestClose={() => backOutOfAlert(alert)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the back key does it */}
      <div onClick={dismiss} style={{ position: 'absolute', inset: 0, backgroundColor: layerColors.scrim }} />
      <View pointerEvents="box-none" style={styles.stage}>
        <TVFocusGuideView
          autoFocus
          role="alertdialog"
          accessibilityLabel={title}
          style={[styles.card, { backgroundColor: layerColors.surface, borderColor: layerColors.border }]}
        >
          <Text style={[styles.title, { color: layerColors.text }]}>{title}</Text>
          {!!message && <Text style={[styles.message, { color: layerColors.textDim }]}>{message}</Text>}
          <View style={styles.buttons}>
            {buttons.map((button, index) => (
              <Button
                // biome-ignore lint/suspicious/noArrayIndexKey: the buttons of an alert never change
                key={index}
                button={button}
                isFirst={index === 0}
                onPress={() => closeAlert(alert, button.onPress)}
              />
            ))}
          </View>
        </TVFocusGuideView>
      </View>
    </Modal>
  );
}

/**
 * A button with the style `cancel` looks like a default one; the style matters to the back key.
 */
function Button(props: { button: AlertButton; isFirst: boolean; onPress(): void }) {
  const { button, isFirst, onPress } = props;
  const color = button.style === 'destructive' ? layerColors.danger : layerColors.text;
  return (
    <Pressable
      accessibilityRole="button"
      hasTVPreferredFocus={isFirst}
      onPress={onPress}
      style={({ focused }) => [
        styles.button,
        { backgroundColor: focused ? layerColors.accentSoft : layerColors.key },
        { borderColor: focused ? layerColors.accent : 'transparent' },
        focused && focusOutline(layerColors.accent),
      ]}
    >
      <Text numberOfLines={1} style={[styles.label, { color }]}>
        {button.text}
      </Text>
    </Pressable>
  );
}

/**
 * Colours are left out, as they are read from layerColors at each drawing. The button keeps its
 * border of 2 without focus, in transparent, so that its size stays the same when focus comes.
 */
const styles = StyleSheet.create({
  stage: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  card: { width: '100%', maxWidth: 460, padding: 24, borderRadius: 16, borderWidth: 1 },
  title: { fontSize: 20, lineHeight: 26, fontWeight: '700' },
  message: { marginTop: 10, fontSize: 15, lineHeight: 22 },
  buttons: { marginTop: 22, flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 10 },
  button: {
    minWidth: 96,
    minHeight: 44,
    paddingHorizontal: 18,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    borderWidth: 2,
  },
  label: { fontSize: 15, fontWeight: '700' },
});
