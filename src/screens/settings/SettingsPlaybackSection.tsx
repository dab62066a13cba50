import { useTranslation } from 'react-i18next';
import { getPlayerCapabilities } from '../../core/playerBackend/playerBackendSelection';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { OVERLAY_AUTO_HIDE_SECONDS_OPTIONS } from '../../core/settings/playbackLimits';
import { useSettings } from '../../core/settings/SettingsProvider';
import { ChoiceRow } from './ChoiceRow';
import { SectionHeader } from './SectionHeader';
import { SwitchRow } from './SwitchRow';

const BUFFER_SIZES_MB = [8, 16, 32, 64, 128];

/** Which settings have an effect on the chosen player. */
function getPlaybackSettingSupport(playerType: PlayerType) {
  const player = getPlayerCapabilities({ playerType });
  return {
    vlplayerHardwareAcceleration: playerType === 'vlplayer' && player?.tuning.hardwareDecode === true,
    videoUpscaling: player?.supportsVideoUpscaling === true,
  };
}

export function SettingsPlaybackSection() {
  const { t } = useTranslation();
  const settings = useSettings();
  const { overlayAutoHideSeconds, bufferSize, playerType } = settings;
  const support = getPlaybackSettingSupport(playerType);
  const seconds = (count: number) => t('settings.secondsValue', { count });
  const upscaling = {
    default: t('settings.videoUpscalingStandard'),
    'high-quality': t('settings.videoUpscalingHighQuality'),
  };
  return (
    <>
      <SectionHeader title={t('settings.category.playback')} />
      <ChoiceRow
        id="overlayAutoHide"
        onSelect={settings.setOverlayAutoHideSeconds}
        options={OVERLAY_AUTO_HIDE_SECONDS_OPTIONS.map((value) => ({ label: seconds(value), value }))}
        selectedValue={overlayAutoHideSeconds}
        subtitle={t('settings.overlayAutoHideSecondsSubtitle', { count: overlayAutoHideSeconds })}
        title={t('settings.overlayAutoHideSeconds')}
        value={seconds(overlayAutoHideSeconds)}
      />
      <SwitchRow
        id="technicalInfo"
        isOn={settings.showPlaybackTechnicalInfo}
        onChange={settings.setShowPlaybackTechnicalInfo}
        subtitle={t('settings.showPlaybackTechnicalInfoSubtitle')}
        title={t('settings.showPlaybackTechnicalInfo')}
      />
      <ChoiceRow
        id="bufferSize"
        menuTitle={t('settings.bufferSize')}
        onSelect={settings.setBufferSize}
        options={BUFFER_SIZES_MB.map((value) => ({ label: t('settings.bufferSizeValue', { value }), value }))}
        selectedValue={bufferSize}
        subtitle={t('settings.bufferSizeValue', { value: bufferSize })}
        title={t('settings.streamingBufferSize')}
        value={t('settings.change')}
      />
      {support.videoUpscaling && (
        <ChoiceRow
          id="videoUpscaling"
          onSelect={settings.setVideoUpscaling}
          options={(['default', 'high-quality'] as const).map((value) => ({
            label: upscaling[value],
            value,
          }))}
          selectedValue={settings.videoUpscaling}
          subtitle={t('settings.videoUpscalingSubtitle')}
          title={t('settings.videoUpscaling')}
          value={upscaling[settings.videoUpscaling]}
        />
      )}
      {support.vlplayerHardwareAcceleration && (
        <SwitchRow
          id="hardwareAcceleration"
          isOn={settings.vlplayerHardwareAcceleration}
          onChange={settings.setVlplayerHardwareAcceleration}
          subtitle={t('settings.useHardwareDecodingWhenAvailable')}
          title={t('hardwareAcceleration')}
        />
      )}
    </>
  );
}
