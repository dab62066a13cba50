import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import { installNativeModules } from '../native/nativeModules';

installNativeModules({ deviceFacts: androidTv({ isTV: false, isAndroidTV: false }) });
const {
  AnimatedValue,
  AnimatedView,
  Image,
  Modal,
  pressRemoteKey,
  Text,
  TouchableOpacity,
  useHardwareBack,
  View,
} = await import('./ui');

function start() {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  return {
    draw: (content: React.ReactNode) => flushSync(() => root.render(content)),
    end: () => root.unmount(),
  };
}
const find = (id: string) => document.querySelector(`[data-testid=${id}]`) as HTMLElement;

test.for([
  ['view', View],
  ['button', TouchableOpacity],
] as const)('a %s hears of its place when something above it grows', async ([, Part]) => {
  const { draw, end } = start();
  const places: number[][] = [];
  const page = (height: number) => (
    <View style={{ width: 300 }}>
      <View style={{ height }} />
      <Part
        style={{ height: 20 }}
        onLayout={({ nativeEvent: { layout } }) =>
          places.push([layout.x, layout.y, layout.width, layout.height])
        }
      />
    </View>
  );
  draw(page(0));
  await expect.poll(() => places).toEqual([[0, 0, 300, 20]]);
  draw(page(70));
  await expect.poll(() => places.at(-1)).toEqual([0, 70, 300, 20]);
  end();
});

test('a long text shrinks as far as it may, or is cut in its middle', () => {
  const { draw, end } = start();
  const long = 'https://example.com/a/very/long/address/of/a/guide/that/does/not/fit/guide.xml.gz';
  const text = (id: string, children: string, props = {}) => (
    <Text testID={id} numberOfLines={1} style={{ fontSize: 20 }} {...props}>
      {children}
    </Text>
  );
  draw(
    <View style={{ width: 200 }}>
      {text('short', 'Play', { adjustsFontSizeToFit: true })}
      {text('long', long, { adjustsFontSizeToFit: true, minimumFontScale: 0.75 })}
      {text('cut', long, { ellipsizeMode: 'middle' })}
    </View>,
  );
  const sizes = ['short', 'long'].map((id) => getComputedStyle(find(id)).fontSize);
  expect(sizes).toEqual(['20px', '15px']);
  const cut = find('cut');
  expect([cut.textContent, cut.offsetWidth <= 200]).toEqual([long, true]);
  const tail = cut.lastElementChild as HTMLElement;
  expect([tail.textContent, tail.getBoundingClientRect().right <= 200]).toEqual(['fit/guide.xml.gz', true]);
  end();
});

test('a text that has shrunk is measured again for other words, not for another colour', () => {
  const { draw, end } = start();
  const label = (text: string, color: string) => (
    <View style={{ width: 100 }}>
      <Text adjustsFontSizeToFit testID="label" style={{ fontSize: 20, color }}>
        {text}
      </Text>
    </View>
  );
  draw(label('Try the connection again', 'white'));
  const size = () => find('label').style.fontSize;
  expect(size()).toBe('14px');
  const measured = vi.spyOn(Element.prototype, 'scrollWidth', 'get');
  draw(label('Try the connection again', 'black'));
  expect([size(), measured.mock.calls.length]).toEqual(['14px', 0]);
  measured.mockRestore();
  draw(label('Retry', 'black'));
  expect(size()).toBe('20px');
  end();
});

test('a picture shows its placeholder until it has loaded, and tells when it cannot', async () => {
  const { draw, end } = start();
  const pixel = 'data:image/gif;base64,R0lGODlhAQABAIAAAP///wAAACH5BAEAAAAALAAAAAABAAEAAAICRAEAOw==';
  const errors: string[] = [];
  const picture = (uri: string) => (
    <Image
      testID="picture"
      source={[{ uri: '' }, { uri }]}
      placeholder={pixel}
      onError={(e) => errors.push(e.name)}
    />
  );
  draw(picture(`${pixel}#1`));
  await expect.poll(() => find('picture').querySelectorAll('img').length).toBe(1);
  draw(picture('data:image/gif;base64,broken'));
  expect(find('picture').querySelectorAll('img').length).toBe(2);
  await expect.poll(() => errors).toEqual(['Error']);
  end();
});

test('an animated view follows its value without being drawn again', () => {
  const { draw, end } = start();
  const value = new AnimatedValue(0);
  draw(<AnimatedView testID="card" value={value} toStyle={(opacity) => ({ opacity })} />);
  expect(find('card').style.opacity).toBe('0');
  value.set(0.5);
  expect(find('card').style.opacity).toBe('0.5');
  end();
});

function Sheet({ log }: { log: string[] }) {
  const [isOpen, setOpen] = useState(true);
  useHardwareBack(() => log.push('screen') > 0);
  return (
    <Modal visible={isOpen} onRequestClose={() => setOpen(false)}>
      <Text testID="sheet">Sheet</Text>
    </Modal>
  );
}

test('the back key takes the same way on a phone, where the remote is silent', () => {
  const { draw, end } = start();
  const log: string[] = [];
  draw(<Sheet log={log} />);
  pressRemoteKey('ArrowDown');
  pressRemoteKey('Escape');
  expect([find('sheet'), log]).toEqual([null, []]);
  pressRemoteKey('Escape');
  expect(log).toEqual(['screen']);
  end();
});
