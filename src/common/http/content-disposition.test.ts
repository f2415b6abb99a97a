import { expect, test } from 'vitest';
import { fileNameFromDisposition } from './content-disposition.ts';

const asBytes = (text: string) => String.fromCharCode(...new TextEncoder().encode(text));

test.each([
  [null, null],
  ['inline', null],
  ["attachment; filename*=UTF-8''My%20Profile+1.yaml", 'My Profile+1.yaml'],
  [`attachment; filename="plain.yaml"; FileName*=UTF-8''%E6%9C%BA.yaml`, '机.yaml'],
  ["attachment; filename*=UTF-8''50%off.yaml", null],
  ["attachment; filename*=UTF-8''50%off.yaml; filename=50.yaml", '50.yaml'],
  ['attachment; filename="a;b \\"c\\".yaml"; size=3', 'a;b "c".yaml'],
  [`attachment; filename="${asBytes('机场.yaml')}"`, '机场.yaml'],
  ['attachment; filename="caf\xe9.yaml"', 'café.yaml'],
])('%j gives the file name %j', (header, name) => expect(fileNameFromDisposition(header)).toBe(name));
