// A module that the user deletes lives on for Undo, and so does one inside a deleted macro. One that acts on the whole
// kernel must not go on with that unseen: `changed` is told false when it leaves and true when it is back.
function followPresence(changed)
{
    const absent = new Set();
    const follow = module => {
        module.moduleRemoving.connect(() => {
            if (absent.add(module).size == 1)
                changed(false);
        });
        module.owner().moduleAdded.connect(added => {
            if (absent.size && added === module && absent.delete(module) && !absent.size)
                changed(true);
        });
    };
    for (let module = ctx; module && module.owner(); module = module.parent())
        follow(module);
}
