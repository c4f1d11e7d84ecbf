// Runs once in every new engine, before any script. "objects" is its JavaScriptObjects.
(function (objects, handleName) {
const global = this;
// Scripts may replace these.
const {Array, Error, Object, Promise, Proxy, Reflect, String} = global;
const define = Reflect.defineProperty;

// --- what scripts find -----------------------------------------------------------------------------------------------

const say = function () { objects.print(Array.prototype.map.call(arguments, String).join(' ')); };
global.print = say;
global.console = {log: say, info: say, debug: say, warn: say, error: say};

// The engine leaves out JSON's functions and lists that choose what is read and written.
const {parse, stringify} = JSON;
JSON.parse = function (text, revive) {
    function walk(holder, key) {
        const value = holder[key];
        if (value !== null && typeof value === 'object') {
            for (const name of Object.keys(value)) {
                const revived = walk(value, name);
                if (revived === undefined)
                    delete value[name];
                else
                    value[name] = revived;
            }
        }
        return revive.call(holder, key, value);
    }
    const value = parse(text);
    return typeof revive === 'function' ? walk({'': value}, '') : value;
};
JSON.stringify = function (value, choice, space) {
    if (!Array.isArray(choice))
        return stringify(value, choice, space);
    function choose(key, value) {
        if (value === null || typeof value !== 'object' || Array.isArray(value))
            return value;
        const chosen = {};
        for (const name of choice) {
            if (value[name] !== undefined)
                chosen[name] = value[name];
        }
        return chosen;
    }
    return stringify(value, choose, space);
};

// The engine crashes in these once its collector has run.
delete global.WeakMap;
delete global.WeakSet;

// Callbacks of promises come from the event loop: they run as other scripts do, and what nobody catches is told.
const then = Promise.prototype.then, failureOf = Symbol();
let thrownAt, isWatching = false;
function unwatched(make) {
    isWatching = true;
    try {
        return make();
    } finally {
        isWatching = false;
    }
}
function watch(promise, failure) {
    define(promise, failureOf, {value: failure});
    unwatched(() => then.call(promise, undefined, error => {
        if (failure.isHeard)
            return;
        objects.throwing(failure.place);
        objects.caught(error, '');
    }));
    return promise;
}
function guard(callback, failure) {
    return typeof callback !== 'function' ? callback : value => {
        let end = () => new Promise(() => {}); // for one that the user stops
        objects.run(() => {
            thrownAt = undefined;
            try {
                const result = callback(value);
                end = () => result;
            } catch (error) {
                failure.place = thrownAt || failure.place;
                end = () => { throw error; };
            }
        }, failure.place);
        return end();
    };
}
Promise.prototype.then = function (done, failed) {
    const failure = {place: new Error().stack};
    if (this[failureOf])
        this[failureOf].isHeard = true;
    return watch(unwatched(() => then.call(this, guard(done, failure), guard(failed, failure))), failure);
};
global.Promise = class extends Promise {
    constructor(executor) {
        thrownAt = undefined;
        super(executor);
        if (!isWatching)
            watch(this, {place: thrownAt || new Error().stack});
    }
};

// --- what the application's code calls -------------------------------------------------------------------------------

define(global, '__thrown', {set: () => objects.throwing(thrownAt = new Error().stack)});
define(global, '__ended', {value: () => objects.ended()});

// The engine forgets what a file declared with "let", "const" and "class" when the file has run. "access" reads or sets
// one of the file's words: those that it does not find in the global scope, nor behind that, were declared so.
function share(access, words) {
    const foreign = {}, behind = Reflect.getPrototypeOf(global);
    Reflect.setPrototypeOf(global, new Proxy({}, {get: () => foreign}));
    words.split(' ').forEach((name, i) => {
        const known = Reflect.getOwnPropertyDescriptor(global, name);
        if (known && !known.configurable)
            return;
        if (known)
            define(global, name, {value: foreign});
        let isDeclared = false;
        try {
            isDeclared = access(i) !== foreign;
        } catch (error) {
            // The file failed before it came to this one.
        }
        if (isDeclared)
            define(global, name,
                   {get: () => access(i), set: v => access(i, true, v), configurable: true, enumerable: true});
        else if (known)
            define(global, name, known);
    });
    Reflect.setPrototypeOf(global, behind);
}

function namesIn(object, kind) {
    const isClass = f => f.prototype && !Object.getOwnPropertyDescriptor(f, 'prototype').writable;
    const kindOf = v => typeof v !== 'function' ? 'variable' : isClass(v) ? 'class' : 'function';
    return Object.getOwnPropertyNames(object).filter(name => !name.startsWith('__') && kindOf(object[name]) === kind);
}

// --- the application's objects ---------------------------------------------------------------------------------------

// The traps of the objects' proxies. "members" keeps what find() said, for all objects of a class. The engine is slow
// with "arguments" and in functions that others are made in, so the functions on the way of every access have neither:
// an undefined argument at the end counts as left out. Nor are they strict: there "return a = f()" does not assign.
const {find, read, readOther, write, writeOther, call0, call1, call2, callList, connectSignal, disconnectSignal,
       names, describe, classNumber} = objects;
const PROPERTY = 1, METHOD = 2, SIGNAL = 3;
const memberTables = [];

function unwrap(v) {
    return v !== null && typeof v === 'object' ? v[handleName] || v : v;
}
function foreign(f) {
    return function (...values) { return objects.callForeign(f, values); };
}
function callMany(handle, index, values) {
    while (values[values.length - 1] === undefined)
        values.pop();
    return callList(handle, index, values);
}
function method(handle, index) {
    return function (a, b, c, d, e, f, g, h, i, j) {
        if (c !== undefined || d !== undefined || e !== undefined || f !== undefined)
            return callMany(handle, index, [a, b, c, d, e, f, g, h, i, j]);
        if (b !== undefined)
            return call2(handle, index, unwrap(a), unwrap(b));
        return a !== undefined ? call1(handle, index, unwrap(a)) : call0(handle, index);
    };
}
function signal(handle, index) {
    const emit = method(handle, index);
    emit.emit = emit;
    emit.connect = f => connectSignal(handle, index, f);
    emit.disconnect = f => disconnectSignal(handle, index, f);
    return emit;
}
function bind(target, name, code) {
    const make = (code & 7) === METHOD ? method : signal;
    return target.bound[name] = make(target.handle, code >> 3);
}
function other(target, name) {
    const value = readOther(target.handle, name);
    if (value !== undefined)
        return value;
    return name === 'toString' || name === 'toJSON' ? () => describe(target.handle) : Object.prototype[name];
}
function member(target, name) {
    const known = target.members[name];
    return known !== undefined ? known : target.members[name] = find(target.handle, name);
}
const traps = {
    get(target, name) {
        const bound = target.bound[name];
        if (bound !== undefined)
            return bound;
        if (typeof name === 'symbol')
            return undefined;
        if (name === handleName)
            return target.handle;
        const code = member(target, name), kind = code & 7;
        if (kind === PROPERTY)
            return read(target.handle, code >> 3);
        return kind === METHOD || kind === SIGNAL ? bind(target, name, code) : other(target, name);
    },
    set(target, name, value) {
        const code = member(target, name);
        if ((code & 7) === PROPERTY)
            write(target.handle, code >> 3, unwrap(value));
        else
            writeOther(target.handle, String(name), unwrap(value));
        return true;
    },
    has: (target, name) => typeof name === 'string' && names(target.handle).indexOf(name) >= 0,
    ownKeys: target => Array.prototype.slice.call(names(target.handle)),
    getOwnPropertyDescriptor(target, name) {
        if (!traps.has(target, name))
            return undefined;
        // The engine refuses what the target does not have.
        if (!Reflect.getOwnPropertyDescriptor(target, name))
            target[name] = undefined;
        return {value: traps.get(target, name), writable: true, enumerable: true, configurable: true};
    },
    deleteProperty: () => false,
    defineProperty: () => false
};
function wrap(handle) {
    if (handle.proxy)
        return handle.proxy;
    const number = classNumber(handle);
    const members = memberTables[number] || (memberTables[number] = Object.create(null));
    return handle.proxy = new Proxy({handle: handle, members: members, bound: Object.create(null)}, traps);
}

return {caught: objects.caught, foreign, namesIn, share, wrap};
})
