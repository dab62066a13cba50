/*
 * Lays the app's icon and label over the sender's own cast button, and hands the stream to the
 * receiver that is connected. The outer component decides whether there is anything to offer; the
 * inner one holds the hooks and the loader. A change of client or stream runs an effect that asks
 * the loader, which skips what this receiver already has and reports a start only if the load is
 * still the current one.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import type { StreamKind } from '../../core/playerBackend/playerBackendTable';
import { colors } from '../../core/theme/colors';
import { type CastSender, castSender } from '../../native/castSender';
import {
  MaterialIcon,
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  View,
  type ViewStyle,
} from '../../ui/ui';
import { CAST_CONTENT_TYPES, CastLoader, type CastStream } from './CastLoader';

export interface CastRouteButtonProps {
  streamUrl: string | undefined;
  streamKind: StreamKind;
  title: string;
  isLive: boolean;
  style?: StyleProp<ViewStyle>;
  labelStyle?: StyleProp<TextStyle>;
  /** The receiver plays now. */
  onCastStarted(): void;
}

interface RouteButtonProps extends Pick<CastRouteButtonProps, 'style' | 'labelStyle' | 'onCastStarted'> {
  sender: CastSender;
  stream: CastStream;
}

/** Sends the stream to another screen. There is none where nothing can be sent from, or the stream cannot be played. */
export function CastRouteButton({ streamUrl, streamKind, title, isLive, ...look }: CastRouteButtonProps) {
  const contentType = CAST_CONTENT_TYPES[streamKind];
  // Returning null also unmounts RouteButton and its loader, so what was loaded is forgotten and
  // the next stream that can be sent is loaded afresh.
  if (!castSender || isTV || !streamUrl || !contentType) return null;
  return (
    <RouteButton {...look} sender={castSender} stream={{ url: streamUrl, contentType, isLive, title }} />
  );
}

function RouteButton({ sender, stream, style, labelStyle, onCastStarted }: RouteButtonProps) {
  const { t } = useTranslation();
  const { url, contentType, isLive, title } = stream;
  // One loader for the life of the button. A new one on each render would not know what was sent
  // and would load it again.
  const [loader] = useState(() => new CastLoader());
  const client = sender.useCastClient();
  // Lets the parent pass a new function on each render without running the effect again.
  const onStarted = useEffectEvent(() => onCastStarted());
  // The fields are listed singly because `stream` is a new object on each render. The title is
  // among them, which gives a stream that was refused another try.
  useEffect(() => {
    void loader.load(client, { url, contentType, isLive, title }, () => onStarted());
  }, [loader, client, url, contentType, isLive, title]);

  return (
    <View style={style}>
      <sender.CastButton style={[StyleSheet.absoluteFill, styles.sender]} tintColor={colors.text} />
      <View pointerEvents="none" style={styles.icon}>
        <MaterialIcon name="cast" size={18} color={colors.text} />
      </View>
      <Text numberOfLines={1} style={[styles.label, labelStyle]}>
        {t('player.cast')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  // The sender's own button takes the touches; the app's icon and label are what people see.
  sender: { opacity: 0.01 },
  icon: { width: 22, height: 22, alignItems: 'center', justifyContent: 'center' },
  label: { pointerEvents: 'none' },
});
