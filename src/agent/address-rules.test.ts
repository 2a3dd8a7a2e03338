import { expect, test } from 'vitest'
import { isSameHost, serviceAddress } from './address-rules'

test.each([
  ['localhost:11434/v1', 'http://localhost:11434/v1'],
  [' 127.0.0.1:1234 ', 'http://127.0.0.1:1234'],
  ['10.0.0.7/v1/chat/completions', 'http://10.0.0.7/v1'],
  ['192.168.1.5:8080/v1', 'http://192.168.1.5:8080/v1'],
  ['172.16.0.1', 'http://172.16.0.1'],
  ['172.31.0.1', 'http://172.31.0.1'],
  ['Studio.local:1234/v1', 'http://Studio.local:1234/v1'],
  ['172.32.0.1', 'https://172.32.0.1'],
  ['10.example.com/v1', 'https://10.example.com/v1'],
  ['localhost.example.com', 'https://localhost.example.com'],
  ['ai.example.local.com', 'https://ai.example.local.com'],
  ['https://192.168.1.5/v1', 'https://192.168.1.5/v1'],
  ['', ''],
])('a service typed as %j is asked at %s', (typed, address) => expect(serviceAddress(typed)).toBe(address))

test.each([
  ['https://AI.example/v1', 'ai.example', true],
  ['https://ai.example', 'https://ai.example:444/v1', false],
  ['https://ai.example', 'https://ai.example.org/v1', false],
  ['https://ai.example@other.org', 'https://ai.example', false],
  ['', 'https://ai.example', false],
])('%s and %s are the same host: %s', (one, other, same) => expect(isSameHost(one, other)).toBe(same))
