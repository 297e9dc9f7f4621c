import { expect, it } from 'vitest';
import { Injector } from './injector';

class Engine {
  car: unknown = null;
}

class Car {
  engine: unknown = undefined;
  wheels = '';
  seats = 4;
  _radio: unknown = null;
}

it('builds a service when it is asked for, and fills its empty fields from its own namespace, then from the root', () => {
  const injector = new Injector();
  const wheels = { of: 'cars' };
  injector.register('engine', { of: 'root' });
  injector.register('wheels', { of: 'root' });
  injector.register('seats', {});
  injector.register('_radio', {});
  injector.register('engine', Engine, 'cars');
  injector.register('wheels', wheels, { namespace: 'cars' });
  injector.register('car', Car, {}, 'cars');
  const car = injector.get('car', 'cars') as Car;
  expect(car.engine).toBeInstanceOf(Engine);
  expect((car.engine as Engine).car).toBe(car);
  expect(car).toMatchObject({ wheels, seats: 4, _radio: null });
  expect(injector.get('car', 'cars')).toBe(car);
});

it('keeps the first service of a name unless told to overwrite it', () => {
  const injector = new Injector('test');
  const [first, second] = [{ first: true }, { second: true }];
  injector.register('a', first);
  expect(() => injector.register('a', second)).toThrow('a exists, can not re-register a service with the same name');
  injector.register('a', second, 'other');
  expect([injector.get('a'), injector.get('a', 'other')]).toEqual([first, second]);
  injector.register('a', second, { overwrite: true });
  expect(injector.get('a')).toBe(second);
  expect(injector.get('b')).toBeUndefined();
  expect(injector.get()).toEqual({ error: 'serviceName not given' });
  expect(String(injector)).toBe('Injector[test]');
});
