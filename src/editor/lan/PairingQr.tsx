import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { colors, readableForeground } from '../../core/theme/colors';
import { typography } from '../../core/theme/designTokens';
import { providerSyncLayout } from '../../core/theme/layoutTokens';
import { Image, StyleSheet, Text } from '../../ui/ui';
import { encodePairingQr } from './encodePairingQr';

/** One picture: as views, each module would be an element of its own. */
function drawQr(address: string): string {
  const grid = encodePairingQr(address);
  const dark = grid.flatMap((row, y) => row.flatMap((isDark, x) => (isDark ? [`M${x} ${y}h1v1h-1z`] : [])));
  const picture =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${grid.length} ${grid.length}" shape-rendering="crispEdges">` +
    `<path fill="${readableForeground.light}" d="M0 0h${grid.length}v${grid.length}H0z"/>` +
    `<path fill="${colors.videoBlack}" d="${dark.join('')}"/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(picture)}`;
}

export interface PairingQrProps {
  url: string;
  size?: number;
}

export function PairingQr({ url, size = providerSyncLayout.tvCodeWidth }: PairingQrProps) {
  const { t } = useTranslation();
  const picture = useMemo(() => {
    try {
      return drawQr(url);
    } catch {
      return null;
    }
  }, [url]);
  return picture ? (
    <Image
      accessibilityLabel={t('libraryEditor.qrLabel')}
      contentFit="fill"
      source={picture}
      style={{ width: size, height: size }}
    />
  ) : (
    <Text style={[styles.unavailable, { maxWidth: size }]}>{t('libraryEditor.qrUnavailable')}</Text>
  );
}

const styles = StyleSheet.create({
  unavailable: { ...typography.body, color: readableForeground.light },
});
