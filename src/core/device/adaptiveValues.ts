import { deriveRuntimePlatform, isTV, runtimePlatform } from './runtimePlatform';

interface Choice<T> {
  tv: T;
  mobile: T;
}

interface FormFactor {
  isTV: boolean;
  width: number;
  height: number;
}

export function adaptiveValueFor<T>(choice: Choice<T>, info: Pick<FormFactor, 'isTV'>): T {
  return info.isTV ? choice.tv : choice.mobile;
}

export function adaptiveValue<T>(choice: Choice<T>): T {
  return adaptiveValueFor(choice, { isTV });
}

export function gridColumnsFor({ isTV, width, height }: FormFactor): number {
  return isTV || width > height ? 3 : 2;
}

export function gridColumns(): number {
  return gridColumnsFor(runtimePlatform);
}

export function deriveRuntimePlatformInfo(input: {
  os: string;
  isTVFlag: boolean;
  width: number;
  height: number;
}) {
  const { os, isTVFlag, width, height } = input;
  return {
    ...deriveRuntimePlatform({
      platformOS: os,
      rawPlatformIsTV: isTVFlag,
      rawPlatformIsTVOS: false,
      width,
      height,
    }),
    isAndroid: os === 'android',
    isIOS: os === 'ios',
  };
}
