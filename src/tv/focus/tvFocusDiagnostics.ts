/*
 * Passes remote events and focus reports to one tracker for the whole module, whose transitions go
 * to the performance log. Both recorders ask isRecording first, so nothing reaches the tracker
 * unless this is Android TV with logging on.
 */
import { isAndroidTV } from '../../core/device/runtimePlatform';
import { type RemoteEvent, useRemoteEvents } from '../../ui/ui';
import { createTvFocusDiagnosticTracker, type TvFocusReport } from './TvFocusDiagnosticTracker';
import { isTvPerfLoggingEnabled, logTvPerfMetric } from './tvPerformance';

const tracker = createTvFocusDiagnosticTracker({
  onRecord: (transition) => logTvPerfMetric('TvFocus.transition', 0, transition),
});

const isRecording = () => isAndroidTV && isTvPerfLoggingEnabled(true);

export function recordTvFocusDiagnosticInput(event: RemoteEvent, at?: number): void {
  if (isRecording()) tracker.recordInput(event, at);
}

export function recordTvFocusDiagnosticFocus(report: TvFocusReport): void {
  if (isRecording()) tracker.recordFocus(report);
}

export function useTvFocusDiagnosticInput(enabled: boolean): void {
  // The listener is registered even when disabled, because a hook may not be called conditionally;
  // the check is made per event.
  useRemoteEvents((event) => {
    if (enabled) recordTvFocusDiagnosticInput(event);
  });
}
