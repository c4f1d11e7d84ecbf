#include "PythonSetup.h"

const char* const pythonSetupSource = R"py(
import _thread, builtins, signal, sys
from importlib.machinery import (BYTECODE_SUFFIXES, EXTENSION_SUFFIXES, ExtensionFileLoader, FileFinder, ModuleSpec,
                                 PathFinder, SourceFileLoader, SourcelessFileLoader)

class _Stream:
    encoding = 'utf-8'
    errors = 'replace'
    closed = False
    def __init__(self, write): self.write = write
    def writelines(self, lines):
        for line in lines: self.write(line)
    def flush(self): pass
    def isatty(self): return False
    def writable(self): return True

sys.stdout = _Stream(_write_output)
sys.stderr = _Stream(_write_error)
if not hasattr(sys, 'argv'): sys.argv = ['']
# Compiled modules call scripts back. PyQt5 ends the program at their errors, unless somebody else reports them.
sys.excepthook = _report_error

# --- threads ---

# The module "threading" takes its hook from here when a script imports it.
_thread._excepthook = lambda args: args.exc_type is SystemExit or _report_error(*args[:3])

# Threads of a pool wait for more work until Python tells them that it ends. These calls wait for them in turn.
def _end_thread_pools():
    threading = sys.modules.get('threading')
    if threading is not None:
        threading.Thread(target=lambda: [end() for end in reversed(threading._threading_atexits)]).start()

# Python closes what scripts have left open when it ends, but it doesn't end before the program.
def _flush_files(is_ending=True):
    import contextlib, gc, io, select
    kinds = io.TextIOWrapper, io.BufferedWriter, io.BufferedRandom
    for file in gc.get_objects():
        if issubclass(type(file), kinds):
            ready = select.poll()
            try: ready.register(file, select.POLLOUT)
            except Exception: continue  # closed, or no file of the system's
            try:
                if ready.poll(0): file.flush()  # a full pipe would keep the program waiting
            except (ValueError, BrokenPipeError): pass  # closed, be it by the reader
            except OSError as error:
                if not is_ending: continue  # the disk may have room again when its script goes on
                error.filename = getattr(file, 'name', None)
                _report_error(OSError, error, None)
                with contextlib.suppress(OSError): file.close()  # or the error comes again

def _are_threads_left():
    threading = sys.modules.get('threading')
    return threading is not None and any(
        not thread.daemon and thread is not threading.main_thread() for thread in threading.enumerate())

# For interrupt_main(). asyncio and matplotlib would put back Python's own handler, and Ctrl+C no longer end the program.
# They leave alone what equals the system's.
class _Interruption:
    __call__ = signal.default_int_handler
    def __eq__(self, other): return other is signal.SIG_DFL
signal.signal(signal.SIGINT, _Interruption())
signal.signal(_ask_signal, _ask_user)
signal.siginterrupt(_ask_signal, False)

# --- imports: own folders hold UTF-8 or Latin-1 files, some of them in archives ---

_own_paths = []
_scopes = {}        # the built-in names of modules with import paths

def _decode(data):
    try:
        data.decode('utf-8')
        return data
    except UnicodeDecodeError:
        return data if b'coding' in b'\n'.join(data.split(b'\n', 2)[:2]) else data.decode('latin-1')

class _Loader(SourceFileLoader):
    def source_to_code(self, data, path, *, _optimization=-1):
        return super().source_to_code(_decode(data) if isinstance(data, bytes) else data, path)
    def exec_module(self, module):
        _use_scope(module)
        super().exec_module(module)

class _ArchiveLoader:
    def __init__(self, file): self.file = file
    def create_module(self, spec): return None
    def exec_module(self, module):
        _use_scope(module)
        module.__file__ = self.file
        exec(compile(_read_source(self.file), self.file, 'exec', dont_inherit=True), module.__dict__)
    def get_source(self, name): return _read_source(self.file)

class _ArchiveFinder:
    def __init__(self, path): self.path = path
    def find_spec(self, name, target=None):
        stem = self.path + '/' + name.rpartition('.')[2]
        if _file_exists(stem + '/__init__.py'):
            spec = ModuleSpec(name, _ArchiveLoader(stem + '/__init__.py'), is_package=True)
            spec.submodule_search_locations = [stem]
            return spec
        if _file_exists(stem + '.py'):
            return ModuleSpec(name, _ArchiveLoader(stem + '.py'))
    def invalidate_caches(self): pass

def _finder(path):
    if not any(path == own or path.startswith(own + '/') for own in _own_paths):
        raise ImportError
    if _is_folder(path):
        return FileFinder(path, (ExtensionFileLoader, EXTENSION_SUFFIXES), (_Loader, ['.py']),
                          (SourcelessFileLoader, BYTECODE_SUFFIXES))
    return _ArchiveFinder(path)

sys.path_hooks.insert(0, _finder)
_installed_path = list(sys.path)

# Scripts fill the program's VTK views with objects of the same VTK: the system's, which comes last on the path. People
# may have another, as pyvista brings it, and get that as long as no view has loaded the program's.
class _VTKFinder:
    def find_spec(name, path=None, target=None):
        if name == 'vtkmodules' and b'libviewpane' in open('/proc/self/maps', 'rb').read():
            return PathFinder.find_spec(name, _installed_path[::-1])

sys.meta_path.insert(0, _VTKFinder)

def _add_own_paths(paths):
    for path in paths:
        if path not in _own_paths:
            _own_paths.append(path)
        sys.path_importer_cache.pop(path, None)

def _set_search_path(paths):
    _add_own_paths(paths)
    sys.path[:] = list(paths) + [path for path in _installed_path if path not in paths]

# A module with import paths is a package whose parts its scripts import by their plain names.
def _set_import_path(module, paths):
    _add_own_paths(paths)
    module.__path__ = list(paths)
    package = {'__name__': module.__name__, '__package__': module.__name__, '__path__': module.__path__}
    found = {}
    original = builtins.__import__
    def load(name, globals=None, locals=None, fromlist=(), level=0):
        if level == 0:
            first = name.partition('.')[0]
            if first not in found:
                found[first] = PathFinder.find_spec(module.__name__ + '.' + first, module.__path__) is not None
            if found[first]:
                return original(name, package, None, fromlist, 1)
        return original(name, globals, locals, fromlist, level)
    scope = dict(builtins.__dict__)
    scope['__import__'] = load
    _scopes[module.__name__] = scope
    module.__builtins__ = scope

def _use_scope(module):
    scope = _scopes.get(module.__name__.partition('.')[0])
    if scope is not None:
        module.__builtins__ = scope

def _forget(name):
    sys.modules.pop(name, None)
    if _scopes.pop(name, None) is not None:
        for part in [part for part in sys.modules if part.startswith(name + '.')]:
            del sys.modules[part]

# --- names for completion ---

def _resolve(module, name):
    value = module
    for part in filter(None, name.split('.')):
        value = getattr(value, part)
    return value

def _names(module, name, kind):
    if kind == 'signatures':
        value = _resolve(module, name)
        text = getattr(value, '__doc__', None) or ''
        function = name.rpartition('.')[2]
        if type(value).__module__ == 'stelmar':
            return [line[line.index(function + '('):] for line in text.split('\n')]
        import inspect
        try:
            return [function + str(inspect.signature(value))]
        except (TypeError, ValueError):
            return text.split('\n')[:1]
    value = _resolve(module, name)
    result = []
    for entry in sorted(dir(value)):
        if entry.startswith('__'):
            continue
        if kind != 'all':
            member = getattr(value, entry, None)
            member_kind = 'classes' if isinstance(member, type) else 'functions' if callable(member) else 'variables'
            if member_kind != kind:
                continue
        result.append(entry)
    return result

def _source(module, name):
    value = _resolve(module, name)
    code = getattr(getattr(value, '__func__', value), '__code__', None)
    if code:
        return code.co_filename, code.co_firstlineno
    if isinstance(value, type):
        import inspect
        for member in vars(value).values():
            if hasattr(member, '__code__'):
                return member.__code__.co_filename, 0
    return getattr(value, '__file__', None) or '', 0
)py";
